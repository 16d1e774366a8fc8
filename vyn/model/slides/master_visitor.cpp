/*
 * Takes a snapshot of a presentation's masters, each with the layouts that follow it, and answers
 * questions about order and likeness from that. resetPresentation fills it from the document
 * layer, and what is added to the document later isn't known to it. Layouts are kept as plain
 * pointers, so a visitor is for short use. An entry finds the counterpart of another master's
 * layout by name, placeholders and purpose. The functions at the end read the document layer
 * itself, to list the layouts of one master, keep their names distinct and turn a place among them
 * into one among all.
 */
#include "vyn/model/slides/master_visitor.h"

#include "core/base/strings.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/design_names.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_lookup.h"

#include <algorithm>

// A null presentation, or one without a document layer, leaves the visitor empty.
void KCoreMasterBaseVisitor::resetPresentation(IPresentation *presentation)
{
    m_entries.clear();
    const VynDocumentLayer *document = presentation ? presentation->documentLayer() : nullptr;
    if (!document)
        return;
    // Masters have to come first, as each layout looks for its own among them.
    for (int i = 0; i < document->getSlideCount(CategoryMaster); ++i)
        m_entries.emplace_back(static_cast<IMaster *>(document->getSlide(CategoryMaster, i)->getSlide()));
    // Without masters no layout is taken in, since front() below needs at least one entry.
    for (int i = 0; i < document->getSlideCount(CategoryLayout) && !m_entries.empty(); ++i) {
        auto *layout = static_cast<ISlideLayout *>(document->getSlide(CategoryLayout, i)->getSlide());
        const ISlideBase *followed = layout->getFollowedSlide();
        const auto entry = std::find_if(m_entries.begin(), m_entries.end(),
            [followed](const Entry &candidate) { return candidate.m_master == followed; });
        // A layout that lost its master stays reachable.
        (entry != m_entries.end() ? *entry : m_entries.front()).m_layouts.push_back(layout);
    }
}

KCoreMasterBaseVisitor::Iterator KCoreMasterBaseVisitor::find(IMaster *master) const
{
    return std::find_if(begin(), end(), [master](const Entry &entry) { return entry.master() == master; });
}

IMaster *KCoreMasterBaseVisitor::getSlideMaster(int index) const
{
    return index >= 0 && index < getMasterCount() ? m_entries[static_cast<size_t>(index)].master() : nullptr;
}

// 0 means the first master, but also one that isn't here: use find where that matters.
int KCoreMasterBaseVisitor::getMasterIndex(IMaster *master) const
{
    const Iterator entry = find(master);
    return entry == end() ? 0 : static_cast<int>(entry - begin());
}

// An unknown master gets the layouts of the first, in keeping with the 0 of getMasterIndex.
const std::vector<ISlideLayout *> &KCoreMasterBaseVisitor::getFollowedLayouts(IMaster *master) const
{
    // Static, because a reference is returned and a local vector would be gone by then.
    static const std::vector<ISlideLayout *> none;
    const Iterator entry = find(master);
    return entry != end() ? entry->layouts() : m_entries.empty() ? none : m_entries.front().layouts();
}

ISlideLayout *KCoreMasterBaseVisitor::getLayout(IMaster *master, int index) const
{
    const auto &layouts = getFollowedLayouts(master);
    return index >= 0 && index < static_cast<int>(layouts.size()) ? layouts[static_cast<size_t>(index)] : nullptr;
}

// Each master is directly followed by its layouts. If A has two and B has one, the list is A, A1,
// A2, B, B1, and B has index 3. It is made anew at each call, so loops should take it once.
std::vector<IMasterBase *> KCoreMasterBaseVisitor::masterBases() const
{
    std::vector<IMasterBase *> all;
    for (const Entry &entry : m_entries) {
        all.push_back(entry.master());
        all.insert(all.end(), entry.layouts().begin(), entry.layouts().end());
    }
    return all;
}

IMasterBase *KCoreMasterBaseVisitor::getMasterBase(int index) const
{
    const auto all = masterBases();
    return index >= 0 && index < static_cast<int>(all.size()) ? all[static_cast<size_t>(index)] : nullptr;
}

// An item that isn't in the list gives the length of it, not -1: 5 where the indices go from 0 to
// 4.
int KCoreMasterBaseVisitor::getMasterBaseIndex(IMasterBase *item) const
{
    const auto all = masterBases();
    return static_cast<int>(std::find(all.begin(), all.end(), item) - all.begin());
}

int KCoreMasterBaseVisitor::getAllMasterBaseCount() const
{
    return static_cast<int>(masterBases().size());
}

int KCoreMasterBaseVisitor::getIndexInContainer(IMasterBase *item)
{
    const VynDocumentLayer *document = getDocumentLayer(item->getSlideLayer());
    return document ? document->getSlideIndex(item->getSlideLayer()->getSlideId()) : -1;
}

// --- Matching layouts

ISlideLayout *KCoreMasterBaseVisitor::Entry::getLayout(int index) const
{
    return index >= 0 && index < getLayoutCount() ? m_layouts[static_cast<size_t>(index)] : nullptr;
}

int KCoreMasterBaseVisitor::Entry::getLayoutIndex(ISlideLayout *layout) const
{
    const auto found = std::find(m_layouts.begin(), m_layouts.end(), layout);
    return found == m_layouts.end() ? -1 : static_cast<int>(found - m_layouts.begin());
}

// The first one in document order. Goes by the stored type alone, so a layout that purposeOf takes
// for a title by its place isn't found.
ISlideLayout *KCoreMasterBaseVisitor::Entry::findLayoutByType(int type) const
{
    for (ISlideLayout *layout : m_layouts) {
        if (layout->slideLayoutType() == type)
            return layout;
    }
    return nullptr;
}

/// Titles answer to titles, text to text and content, everything else to its own kind.
static PlaceholderType exchangeableType(PlaceholderType type)
{
    // A layout with centred title and subtitle thus equals one with title and body.
    switch (type) {
    case PlaceholderCenterTitle:
        return PlaceholderTitle;
    case PlaceholderSubtitle:
    case PlaceholderObject:
        return PlaceholderBody;
    default:
        return type;
    }
}

/// Without header and footer, in an order that tells nothing.
static std::vector<PlaceholderType> placeholderSet(ISlideLayout *layout)
{
    std::vector<PlaceholderType> types;
    for (const VynIndividualShape *shape : slidePlaceholders(layout)) {
        if (!isHeaderFooterType(shape->placeholderType()))
            types.push_back(exchangeableType(shape->placeholderType()));
    }
    // Sorted so that two sets can be compared, and searched by std::includes. Repeated types stay:
    // two places for text don't equal one.
    std::sort(types.begin(), types.end());
    return types;
}

/// Its type. Where a master has none for titles or contents, its first layout is for titles and the second for contents.
static int purposeOf(ISlideLayout *layout, const std::vector<ISlideLayout *> &ofMaster)
{
    constexpr int Content = 16, usual[] = { LayoutTitle, Content };
    const int type = layout->slideLayoutType();
    // 0 or 1 for the first two layouts. For others it is the number of those looked at, so a third
    // layout gets 2.
    const size_t place = size_t(std::find(ofMaster.begin(), ofMaster.begin() + std::min<long>(2, long(ofMaster.size())), layout) - ofMaster.begin());
    // Whoever has a type keeps it, and so do custom layouts beyond the first two. The smaller
    // length covers short lists: in a list of one, only place 0 goes on, and in an empty one none
    // does.
    if (type != LayoutCustom || place >= std::min(std::size(usual), ofMaster.size()))
        return type;
    const auto isIt = [wanted = usual[place]](ISlideLayout *other) { return other->slideLayoutType() == wanted; };
    // If the fifth layout is the one for titles, a custom first layout stays custom; if none is,
    // the first counts as LayoutTitle.
    return std::any_of(ofMaster.begin(), ofMaster.end(), isIt) ? type : usual[place];
}

// Goes from the closest likeness to the loosest and stops at the first hit: the same rank among
// equal names, the name, the name without number, then the purpose. These all want equal
// placeholders; only the last resort accepts additional ones.
ISlideLayout *KCoreMasterBaseVisitor::Entry::findMatchLayout(ISlideLayout *layout) const
{
    const QString name = pageName(layout), plainName = nameWithoutNumber(name);
    const auto placeholders = placeholderSet(layout);
    const auto search = [&](auto &&test) -> ISlideLayout * {
        for (ISlideLayout *candidate : m_layouts) {
            if (test(candidate) && placeholderSet(candidate) == placeholders)
                return candidate;
        }
        return nullptr;
    };
    ISlideLayout *match = nullptr;
    // Masters of old files have several layouts of one name: the second has the second as its counterpart.
    auto *own = dynamic_cast<IMaster *>(layout->getFollowedSlide());
    // Without a master there are no siblings: before stays 0, and purposeOf gives just the stored
    // type.
    const std::vector<ISlideLayout *> siblings = own ? layoutsOf(own) : std::vector<ISlideLayout *>();
    int before = 0;
    for (size_t i = 0; i < siblings.size() && siblings[i] != layout; ++i)
        before += pageName(siblings[i]) == name && placeholderSet(siblings[i]) == placeholders;
    if (before && !name.isEmpty())
        match = search([&](ISlideLayout *candidate) {
            // With two before it, the count goes 2, 1, 0 and the third that fits is taken.
            // Placeholders are compared here already, since a candidate that doesn't fit must not
            // use up a count.
            return nameWithoutNumber(pageName(candidate)) == plainName && placeholderSet(candidate) == placeholders && !before--;
        });
    // Also reached if this master has fewer of that name than needed; then the first of them
    // answers.
    if (!match && !name.isEmpty())
        match = search([&](ISlideLayout *candidate) { return pageName(candidate) == name; });
    // From 1_Quote to Quote. The other way round is left to the purpose or to newVersion.
    if (!match && !plainName.isEmpty())
        match = search([&](ISlideLayout *candidate) { return pageName(candidate) == plainName; });
    // Custom ones have no more in common than that nobody said what they are for.
    const int type = purposeOf(layout, siblings);
    if (!match && type != LayoutCustom)
        match = search([this, type](ISlideLayout *candidate) { return purposeOf(candidate, m_layouts) == type; });
    // A new version of a template may have more places on a layout.
    const auto newVersion = std::find_if(m_layouts.begin(), m_layouts.end(), [&](ISlideLayout *candidate) {
        const auto places = placeholderSet(candidate);
        // Repeats count: title and text are contained in title, text and text, but not the
        // reverse.
        return !plainName.isEmpty() && nameWithoutNumber(pageName(candidate)) == plainName
            && std::includes(places.begin(), places.end(), placeholders.begin(), placeholders.end());
    });
    return match || newVersion == m_layouts.end() ? match : *newVersion;
}

// Goes by the id that a layout stores for its master. One whose master is gone isn't listed for
// another, while the visitor puts it with the first.
std::vector<ISlideLayout *> layoutsOf(IMaster *master)
{
    const VynDocumentLayer *document = master->getPresentation()->documentLayer();
    const int id = master->getSlideLayer()->getSlideId();
    std::vector<ISlideLayout *> layouts;
    for (int i = 0; i < document->getSlideCount(CategoryLayout); ++i) {
        SlideLayer *layout = document->getSlide(CategoryLayout, i);
        if (layout->getFollowId() == id)
            layouts.push_back(static_cast<ISlideLayout *>(layout->getSlide()));
    }
    return layouts;
}

LayoutNames::LayoutNames(IMaster *master)
{
    for (ISlideLayout *layout : layoutsOf(master))
        m_names.insert(pageName(layout));
    // Nameless layouts of the master must not make the next nameless one look like a duplicate.
    m_names.remove({});
}

// Renames only if the name is taken. Where Quote and 1_Quote exist, another Quote becomes 2_Quote,
// and the one after that starts at 3, as the number is remembered for each plain name.
void LayoutNames::add(ISlideLayout *layout)
{
    QString name = pageName(layout);
    if (contains(name)) {
        const QString plainName = nameWithoutNumber(name);
        int &number = m_numbers[plainName];
        // Built from the plain name each time, or else numbers would pile up as in 2_1_Quote.
        while (contains(name))
            name = QStringLiteral("%1_%2").arg(++number).arg(plainName);
        layout->setName(wstr(name));
    }
    // Comes last, so that the name really given counts as taken for the next layout.
    m_names.insert(name);
}

// The position counts within one master, the result among all layouts. -1 means the very end,
// other negative ones give 0.
int changeLayoutApiPosToContainerIndex(IMaster *master, int position)
{
    IPresentation *presentation = master->getPresentation();
    if (position < 0)
        return position == -1 ? presentation->documentLayer()->getSlideCount(CategoryLayout) : 0;
    const std::vector<ISlideLayout *> layouts = layoutsOf(master);
    const int count = int(layouts.size());
    // Also guards back() below, which needs a layout.
    if (!count || position > count)
        return 0;
    // If this master's layouts stand at 2, 3 and 4, position 1 gives 3, and position 3, right
    // behind the last, gives 5. Position 4 has already given 0.
    return position == count ? KCoreMasterBaseVisitor::getIndexInContainer(layouts.back()) + 1
                             : KCoreMasterBaseVisitor::getIndexInContainer(layouts[size_t(position)]);
}
