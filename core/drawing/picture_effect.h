#pragma once
// Effects that make a picture look painted or drawn. Unlike other effects they are not computed while painting: the fill
// holds the finished picture, its image layer the original and these.
#include "core/drawing/effect.h"

#include <QByteArray>

struct IKPictureStore;
class QImage;

namespace drawing {

class Blip;

struct PictureEffectKind {
    struct Parameter {
        const char *name; ///< for scripts
        const char *attribute; ///< in files, which count in parts of 1/unit
        double usual, least, most, unit;
    };
    int kind; ///< an EffectType: they go on behind those of shapes
    int type; ///< an oldapi::ZavPictureEffectType
    const char *element; ///< in files
    std::vector<Parameter> parameters;
};
const std::vector<PictureEffectKind> &pictureEffectKinds();

class PictureEffect : public AbstractEffect {
public:
    explicit PictureEffect(const PictureEffectKind &kind);

    EffectType type() const override { return EffectType(kind.kind); }
    AbstractEffect *clone() const override { return new PictureEffect(*this); }
    int paraCount() const override { return int(values.size()); }
    bool getPara(int index, QVariant &value) const override;
    /// Values that go beyond what the effect knows are cut.
    bool setParaValue(int index, const QVariant &value) override;
    bool isEqual(const AbstractEffect &other) const override;

    const PictureEffectKind &kind;
    std::vector<double> values;
    bool isVisible = true;
    QByteArray marks; ///< what people drew to tell the background from the rest, as files say it
};

/// Null for types that can't be made.
std::unique_ptr<PictureEffect> createPictureEffect(int type);

/// Of the same size.
QImage withPictureEffects(const QImage &image, const Effects &effects);

PictureLayer &mutableImageLayer(Blip &blip);

/// Finishes the picture anew after its layer's effects were changed. False where that can't be, without a change.
bool refreshPicture(Blip &blip, IKPictureStore *store);

}
