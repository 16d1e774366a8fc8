#pragma once
// Ready-made slides that come with the program as files "presetLayout_1.pptx", each with a picture.
#include "core/base/types.h"

#include <QStringList>

struct IPresentation;
struct KThumbnailInfo;

class KPresetCustomLayoutHelper {
public:
    /// Where they are looked for first, ending in a separator; empty: with the program.
    static void setRoot(const QString &folder);

    static QString getDesignName();
    /// In the order of their numbers; only those with a picture.
    static QStringList layoutNames();
    static KThumbnailInfo getLayoutInfo(const QString &name);
    /// What people call it.
    static QString title(const QString &name);

    /// E_FAIL when there is no such layout.
    static HRESULT newPresetSlide(IPresentation *presentation, const QString &name, int position);
    /// Reading files is done above the models: puts the first slide of a file at a position, as one step to undo.
    using SlideImporter = HRESULT (*)(IPresentation *presentation, const QString &file, int position);
    static void setSlideImporter(SlideImporter importer);
};
