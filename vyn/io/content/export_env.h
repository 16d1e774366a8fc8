#pragma once
#include "core/base/ptr.h"
#include "core/drawing/blip.h"
#include "core/drawing/theme_agent.h"
#include "core/text/font_table.h"
#include "vyn/io/content/text_source.h"

#include <memory>
#include <unordered_map>

class AbstractContext;
class KPresentation;
class KVynOleCoreObject;
class SlideImgGenerator;
struct IKExObjAtom;
struct IKHyperlink;
struct ISlideBase;

/// What one write has told so far. Pictures, media, links and objects are told once, behind the pages, which name them by
/// their place in these lists. The document stays as it is: what old formats can't hold is worked out here.
class KVynExportEnv {
public:
    explicit KVynExportEnv(KPresentation *presentation);
    ~KVynExportEnv();

    KPresentation *presentation() const { return m_presentation; }
    IKFontTable *fonts() const { return m_fonts.get(); }
    /// The page that is being told, and its colours and fonts.
    void setCurrentSlide(ISlideBase *page);
    ISlideBase *currentSlide() const { return m_page; }
    drawing::IThemeAgent *theme() const;
    drawing::SchemeColorInterpreter colors() const;
    /// Of the master that the current page follows in the end.
    const FlatTextStyles &textStyles();

    int registerMedia(IKExObjAtom *medium);
    int registerSound(const zbase::ByteSourcePtr &data, const QString &name);
    int registerHyperlink(IKHyperlink *link);
    int registerPicBullet(IKBlipAtom *picture);
    int registerPicture(IKBlipAtom *picture);
    /// Photos without clear parts stay photos.
    int registerImage(const QImage &image, bool isPhoto = false);
    /// Where shapes are laid out and painted that nobody looks at.
    AbstractContext *context();
    /// The shape as people see it, for formats that can't draw it; -1 when it can't be painted.
    /// growth: how much wider and higher the picture is than the shape; null to cut it at the shape's frame. Charts fit in there.
    int registerImageOf(drawing::AbstractShape *shape, QSizeF *growth);

    /// Of an embedded object. Those that follow each other share it.
    QByteArray storageOf(const KVynOleCoreObject &object);

    /// What small packages of the shapes' own markup leave out.
    std::vector<zbase::ByteSourcePtr> &mediaApart() { return m_apart; }

    const std::vector<zbase::tv_stdptr<IKExObjAtom>> &media() const { return m_media; }
    const std::vector<zbase::tv_stdptr<IKHyperlink>> &hyperlinks() const { return m_links; }
    const std::vector<drawing::BlipAtomPtr> &picBullets() const { return m_bullets; }
    const std::vector<drawing::BlipAtomPtr> &pictures() const { return m_pictures; }

private:
    KPresentation *m_presentation;
    zbase::tv_stdptr<IKFontTable> m_fonts;
    ISlideBase *m_page = nullptr;
    std::unique_ptr<SlideImgGenerator> m_view; ///< that paints shapes
    std::unordered_map<ISlideBase *, FlatTextStyles> m_styles; ///< by master
    std::vector<zbase::tv_stdptr<IKExObjAtom>> m_media;
    std::vector<zbase::tv_stdptr<IKHyperlink>> m_links;
    std::vector<drawing::BlipAtomPtr> m_bullets, m_pictures;
    std::vector<zbase::ByteSourcePtr> m_apart;
    QHash<QByteArray, int> m_images; ///< those that were painted, by a sum of their pixels
    const ISlideBase *m_paintedPage = nullptr;
    struct {
        zbase::ByteSourcePtr content;
        QString program;
        QByteArray storage;
    } m_lastObject;
    double m_dotsLeft = 0; ///< that its pictures may have
};
