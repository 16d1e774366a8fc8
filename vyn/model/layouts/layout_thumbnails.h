#pragma once
// What the galleries of layouts show: the layouts of each design, then the preset ones.
#include "core/base/types.h"

#include <QImage>
#include <QVariant>
#include <QVector>

#include <functional>

struct IMaster;
struct IPresentation;
struct ISlide;
struct ISlideBase;

struct KThumbnailInfo {
    int layoutId = 0;
    QString name;
    QImage image;
    bool bPresetLayout = false;
    bool bSelect = false; ///< the current slide has it
    // Files of a preset layout, which has neither id nor image
    QString thumbPath, previewPath, templatePath;
};

struct KThumbnailGroup {
    bool bPresetLayout = false;
    QString flag; ///< "masterLayout_2"
    QString name;
    QVector<KThumbnailInfo> items;
};

class KSlideLayoutHelp {
public:
    /// Pictures of slides are made above the models.
    using Paint = std::function<QImage(ISlideBase *page, const QSize &size)>;

    /// The design of the current slide comes first; null: the order of the presentation.
    KSlideLayoutHelp(IPresentation *presentation, Paint paint, ISlide *current = nullptr);

    /// Without it they are 150 pixels wide.
    void setThumbnailSize(const QSize &size) { m_size = size; }

    void loadMasterLayout();
    /// Designs count from 1. E_FAIL for an empty range.
    HRESULT loadMasterLayoutByDesignRange(int from, int to);
    // One page of all layouts, counted from 1; 0: all of them. Answers how many came.
    int loadPresetCustomLayout(int page, int pageSize);
    /// Preset layouts follow those of the presentation.
    int loadLocalLayout(int page, int pageSize);

    const QVector<KThumbnailGroup> &groups() const { return m_groups; }
    /// For web pages.
    QList<QVariant> getSlideLayoutThumbnailsInfo() const;

private:
    int layoutCount() const;
    void addDesign(int design, int from, int to);
    int addLayouts(int from, int to);
    int addPresets(int from, int to);
    KThumbnailInfo getLayoutInfo(IMaster *master, int index) const;

    IPresentation *m_presentation;
    Paint m_paint;
    QVector<IMaster *> m_masters;
    int m_currentLayout = -1;
    QSize m_size;
    QVector<KThumbnailGroup> m_groups;
};
