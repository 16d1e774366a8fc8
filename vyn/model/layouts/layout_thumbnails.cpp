/*
 * Collects slide layouts as groups of thumbnails, page by page if wanted, and hands them out as
 * nested maps. The constructor lists the masters and notes the current layout; the loading methods
 * then append groups to m_groups, and getSlideLayoutThumbnailsInfo converts what has gathered
 * there. A second load adds to the first instead of replacing it. Layouts of masters are painted
 * through the given function, while presets come with paths to finished pictures.
 */
#include "vyn/model/layouts/layout_thumbnails.h"

#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/layouts/preset_layouts.h"
#include "vyn/model/slides/design_names.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/master_design.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_layout.h"

#include <QBuffer>

#include <algorithm>
#include <climits>

KSlideLayoutHelp::KSlideLayoutHelp(IPresentation *presentation, Paint paint, ISlide *current)
    : m_presentation(presentation)
    , m_paint(std::move(paint))
{
    int count = 0;
    presentation->designs()->getCount(&count);
    for (int i = 0; i < count; ++i)
        m_masters.append(presentation->designs()->masterItem(i));
    ISlideBase *layout = current ? current->getFollowedSlide() : nullptr;
    if (!layout)
        return;
    m_currentLayout = layout->getSlideLayer()->getSlideId();
    const auto first = std::find(m_masters.begin(), m_masters.end(), layout->getFollowedSlide());
    // Brings the current slide's master to the front and keeps the others in order: A, B, C with C
    // in use becomes C, A, B. Group flags, design ranges and pages all count in this order.
    if (first != m_masters.end())
        std::rotate(m_masters.begin(), first, first + 1);
}

// ------------------------------------------------------------------------------------------------------------- loading

KThumbnailInfo KSlideLayoutHelp::getLayoutInfo(IMaster *master, int index) const
{
    ISlideLayout *layout = master->followLayout(index);
    QSize size = m_size;
    if (!size.isValid()) {
        float width = 14400, height = 10800;
        if (IPageSetup *setup = m_presentation->pageSetup()) {
            setup->getSlideWidth(&width);
            setup->getSlideHeight(&height);
        }
        // The width is fixed at 150 and the height follows the slide: 14400 by 10800 gives 150 by
        // 112, as the half is cut off.
        size = QSize(150, int(150 * height / width));
    }
    KThumbnailInfo info;
    info.layoutId = layout->getSlideLayer()->getSlideId();
    info.bSelect = info.layoutId == m_currentLayout;
    const WCHAR *name = nullptr;
    if (SUCCEEDED(layout->getName(&name)))
        info.name = QString::fromUtf16(name);
    if (m_paint)
        info.image = m_paint(layout, size);
    return info;
}

// from and to count within this master and may lie outside its layouts; they are clipped here,
// which addLayouts relies on. A range that holds nothing adds no group.
void KSlideLayoutHelp::addDesign(int design, int from, int to)
{
    IMaster *master = m_masters.at(design);
    KThumbnailGroup group;
    group.flag = QStringLiteral("masterLayout_%1").arg(design + 1);
    group.name = designName(master);
    for (int i = qMax(0, from); i < qMin(to, master->followLayoutCount()); ++i)
        group.items.append(getLayoutInfo(master, i));
    if (!group.items.isEmpty())
        m_groups.append(group);
}

void KSlideLayoutHelp::loadMasterLayout()
{
    addLayouts(0, INT_MAX);
}

// Designs count from 1 here, and both ends are included. An end beyond the last design is cut, and
// a start beyond it adds nothing but still succeeds.
HRESULT KSlideLayoutHelp::loadMasterLayoutByDesignRange(int from, int to)
{
    if (from < 1 || to < from || m_masters.isEmpty())
        return E_FAIL;
    for (int design = from; design <= qMin(to, m_masters.size()); ++design)
        addDesign(design - 1, 0, INT_MAX);
    return S_OK;
}

int KSlideLayoutHelp::layoutCount() const
{
    int count = 0;
    for (IMaster *master : m_masters)
        count += master->followLayoutCount();
    return count;
}

// Treats the layouts of all masters as one row. With masters of 5 and 7 layouts, 4 to 8 takes the
// last of the first master, then asks the second for -1 to 3 and gets its first three. The result
// is min(12, 8) - 4 = 4; a start past the end gives 0.
int KSlideLayoutHelp::addLayouts(int from, int to)
{
    int first = 0;
    for (int design = 0; design < m_masters.size() && first < to; ++design) {
        const int count = m_masters.at(design)->followLayoutCount();
        if (first + count > from)
            addDesign(design, from - first, to - first);
        first += count;
    }
    return qMax(0, qMin(first, to) - from);
}

int KSlideLayoutHelp::addPresets(int from, int to)
{
    KThumbnailGroup group;
    group.bPresetLayout = true;
    group.flag = QStringLiteral("presetLayout_1");
    group.name = KPresetCustomLayoutHelper::getDesignName();
    const QStringList names = KPresetCustomLayoutHelper::layoutNames();
    for (int i = qMax(0, from); i < qMin(to, names.size()); ++i)
        group.items.append(KPresetCustomLayoutHelper::getLayoutInfo(names.at(i)));
    if (!group.items.isEmpty())
        m_groups.append(group);
    return group.items.size();
}

// Pages count from 1: page 3 of size 10 is 20 up to, but not including, 30. A page below 1 means
// everything.
struct Page {
    Page(int page, int size)
        : from(page < 1 ? 0 : (page - 1) * size)
        , to(page < 1 ? INT_MAX : page * size)
    {
    }
    int from, to;
};

int KSlideLayoutHelp::loadPresetCustomLayout(int page, int pageSize)
{
    const Page range(page, pageSize);
    return addPresets(range.from, range.to);
}

int KSlideLayoutHelp::loadLocalLayout(int page, int pageSize)
{
    const Page range(page, pageSize);
    const int before = layoutCount();
    // Presets continue the row behind the layouts. With 12 layouts, page 2 of size 10 takes
    // layouts 10 and 11 and asks for presets -2 to 8, which are eight, so the page is full.
    return addLayouts(range.from, range.to) + addPresets(range.from - before, range.to - before);
}

// ------------------------------------------------------------------------------------------------------------- results

static QVariant itemInfo(const KThumbnailInfo &item)
{
    QVariantMap map { { "layoutId", item.layoutId }, { "name", item.name }, { "bPresetLayout", item.bPresetLayout } };
    // For a preset, thumbData is a path, and there is no bSelect.
    if (item.bPresetLayout) {
        map["thumbData"] = item.thumbPath;
        map["preViewData"] = item.previewPath;
        map["templatePath"] = item.templatePath;
        return map;
    }
    QBuffer buffer;
    // save() opens the buffer itself. Without a paint function the image is empty and so is
    // thumbData.
    item.image.save(&buffer, "png");
    map["bSelect"] = item.bSelect;
    map["thumbData"] = QString::fromLatin1(buffer.data().toBase64());
    return map;
}

QList<QVariant> KSlideLayoutHelp::getSlideLayoutThumbnailsInfo() const
{
    QList<QVariant> list;
    for (const KThumbnailGroup &group : m_groups) {
        QVariantList items;
        for (const KThumbnailInfo &item : group.items)
            items.append(itemInfo(item));
        list.append(QVariantMap { { "flag", group.flag }, { "name", group.name },
            { "bPresetLayout", group.bPresetLayout }, { "items", items } });
    }
    return list;
}
