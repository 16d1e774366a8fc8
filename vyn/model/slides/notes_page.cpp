/*
 * Gives a slide its page for notes, fills that page after the notes master and judges whether it
 * differs from an untouched one. createPlaceholdersFromMaster and ensureNotesBody add the
 * placeholders and remember what the page began with. isWorthKeeping compares the present state
 * with that memory and with the master. keepOneOfEach uses the list of children that came without
 * a recorder to take a surplus one away or to bring it back.
 */
#include "vyn/model/slides/notes_page.h"

#include "core/base/units.h"
#include "core/drawing/shape_data.h"
#include "core/drawing/shape_place.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/model/layouts/default_placeholders.h"
#include "vyn/model/layouts/header_footer_placeholders.h"
#include "vyn/model/records/hand_out.h"
#include "vyn/model/records/header_footer.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base_impl.h"
#include "vyn/model/slides/slide_lookup.h"

#include <map>
#include <optional>
#include <set>

using zbase::tv_stdptr;

namespace {

// The order gives each type its bit in placeholders(): image 1, body 2, date 4, number 8, header
// 16, footer 32. isWorthKeeping goes through the same list, so a type missing here is left out of
// both comparisons.
constexpr PlaceholderType kNotesPlaceholders[] = { PlaceholderSlideImage, PlaceholderBody, PlaceholderDate,
    PlaceholderSlideNumber, PlaceholderHeader, PlaceholderFooter };

// Empty when there is no shape, no frame or another kind of stream, so shapes with nothing to read
// compare as equal.
QString wordsOf(VynIndividualShape *shape)
{
    auto *text = shape && shape->textFrame() ? dynamic_cast<KTextStreamBase *>(shape->textFrame()->ensureTextStream()) : nullptr;
    return text ? text->text() : QString();
}

/// Nobody moved or formatted the placeholder.
bool isAsNew(const drawing::AbstractShape *shape)
{
    // The default data takes over the shape's locks before the comparison, so other locks alone
    // don't make a placeholder count as changed.
    drawing::ShapeData plain;
    plain.locks = shape->data().locks;
    return plain.isEqual(&shape->data());
}

/// Reached through its slide alone, never in a container.
class KNotesPage final : public KSlideBaseImpl<INotesPage> {
public:
    KNotesPage(KPresentation *presentation, ISlide *slide)
        : KSlideBaseImpl(presentation, createRecord<DKSlideDataBase>(presentation))
        , m_slide(slide)
    {
    }

    HRESULT getIndex(int *out) override { return m_slide->getIndex(out); }
    // The notes master comes with the first notes; until then the page follows nothing.
    int getFollowId() override;
    ISlide *slide() override { return m_slide; }
    HRESULT createPlaceholdersFromMaster() override;
    HRESULT ensureNotesBody() override;
    void keepOneOfEach() override;
    HRESULT getNotesTextShape(IKShape **out) override
    {
        return handOut<IKShape>(readPlaceholder(this, PlaceholderBody), out, E_FAIL);
    }
    HRESULT getNotesMaster(INotesMaster **out) override;
    HRESULT getPageBounds(RECT *out) override;

    /// Has what it got when somebody first looked at it, whatever became of the master since.
    bool isAsBegun()
    {
        // The mask is 0 when none of the listed placeholders is there, or just the text kept in
        // m_text; the page then counts as begun if such a text was ever given. With image, body
        // and number it is 1 + 2 + 8 = 11, and 11 must be in m_begunWith.
        const unsigned now = placeholders();
        return now ? m_begunWith.count(now) : m_text.has_value();
    }
    /// The place to write in that its master lacked: nobody has moved or formatted it.
    bool isTextAsGiven(const drawing::AbstractShape *shape) const { return m_text && m_text->isEqual(&shape->data()); }
    /// Footers get their words from the master when somebody first looks at the page.
    bool hasWordsAsGiven(VynIndividualShape *shape) const
    {
        // False for types that were never noted, such as the body: createPlaceholdersFromMaster
        // fills m_words from headers and footers alone.
        const auto given = m_words.find(shape->placeholderType());
        return given != m_words.end() && given->second == wordsOf(shape);
    }

private:
    ~KNotesPage() override = default;
    unsigned placeholders(); ///< without a text as given
    void copyFirst(INotesMaster *master, PlaceholderType type);
    /// Those from this child on are new.
    void noteLent(int first);
    // What keepOneOfEach may take away: still in its first form, and either empty or with the very
    // words it was given.
    bool isUntouched(VynIndividualShape *shape) const { return (isAsNew(shape) || isTextAsGiven(shape)) && (!hasContent(shape) || hasWordsAsGiven(shape)); }

    ISlide *const m_slide; ///< owns the page
    std::set<unsigned> m_begunWith; ///< a bit for each of kNotesPlaceholders. Several, as Undo brings back a former beginning
    std::map<int, QString> m_words; ///< of headers and footers, by their type
    std::optional<drawing::ShapeData> m_text; ///< of the text that came without a master's
    // Entries stay in m_lent when their shape leaves the page, so a shape that comes back is still
    // known as lent.
    std::vector<ObjectRef<VynIndividualShape>> m_lent, m_resting; ///< those that no step brought, and which of them made way for others
};

}

HRESULT createNotesPage(int index, KPresentation *document, ISlide *slide, INotesPage **out)
{
    if (!out)
        return E_INVALIDARG;
    *out = nullptr;
    const auto page = zbase::adoptPtr<INotesPage>(new KNotesPage(document, slide));
    const HRESULT hr = static_cast<KNotesPage *>(page.get())->init(CategoryNotesPage, index);
    return SUCCEEDED(hr) ? handOut(page.get(), out) : hr;
}

// Goes by the shapes of the master, not by its settings alone: a footer that is switched on but
// has no placeholder there adds nothing.
static void addShownHeadersFooters(INotesPage *page, INotesMaster *master)
{
    const auto settings = zbase::adoptPtr(createHeaderFooter(master));
    std::vector<VynIndividualShape *> shown;
    for (drawing::AbstractShape *shape : collectSlideShapes(master, isHeaderFooterPlaceholder)) {
        auto *placeholder = static_cast<VynIndividualShape *>(shape);
        if (isShown(settings.get(), placeholder->placeholderType()))
            shown.push_back(placeholder);
    }
    AddHeadersFooters(page, shown);
}

// The child count is checked first, since getNotesMaster makes a missing master: an empty page
// stays empty and causes none.
void joinNotes(INotesPage *page)
{
    tv_stdptr<INotesMaster> master;
    if (page->getShapeTree()->childCount() && SUCCEEDED(page->getNotesMaster(master.put())))
        addShownHeadersFooters(page, master.get());
}

// Compares with the words that the master has now, while hasWordsAsGiven goes by those of the
// beginning. Footers that came through joinNotes have no entry in m_words and are recognized here.
static bool isCopyOf(VynIndividualShape *shape, VynIndividualShape *source)
{
    return isHeaderFooterType(shape->placeholderType()) && source && wordsOf(shape) == wordsOf(source);
}

// Judges in three stages: the page's own properties, each child, then the set of placeholders as a
// whole. It asks for the master with notesMaster(), so the question itself makes none.
bool isWorthKeeping(INotesPage *page)
{
    VynShapeTree *tree = page ? page->getShapeTree() : nullptr;
    if (!tree)
        return false;
    if (page->getSlideLayer()->origin() || page->getBackground(0) || page->getThemeOverride() || page->getSchemeColorMapping())
        return true;
    // Takes each INotesPage to be a KNotesPage; a second implementation of the interface would
    // break this cast.
    auto *notes = static_cast<KNotesPage *>(page);
    INotesMaster *master = page->getPresentation()->notesMaster();
    for (int i = 0; i < tree->childCount(); ++i) {
        drawing::AbstractShape *shape = tree->childAt(i);
        // Only placeholders in their first form get past here, which the cast below relies on.
        if (!shape->isPlaceholder() || !(isAsNew(shape) || notes->isTextAsGiven(shape)))
            return true;
        auto *own = static_cast<VynIndividualShape *>(shape);
        // Words in the body pass neither exemption, as both know headers and footers alone; so the
        // first notes make the page worth keeping.
        if (hasContent(shape) && !notes->hasWordsAsGiven(own) && !isCopyOf(own, master ? GetPlaceholderShape(master, own->placeholderType()) : nullptr))
            return true;
    }
    // From here on only missing or surplus placeholders can matter. Without a master there is
    // nothing to compare with, and a page that still has a set it began with was not changed, even
    // if its master was.
    if (!master || !tree->childCount() || notes->isAsBegun())
        return false;
    const auto settings = zbase::adoptPtr(createHeaderFooter(master));
    // A difference in either direction counts: a shown date that the page lacks, or a header on
    // the page that the master doesn't show. The text from m_text is exempt, as it is there just
    // because the master had none.
    return std::any_of(std::begin(kNotesPlaceholders), std::end(kNotesPlaceholders), [&](PlaceholderType type) {
        const bool isExpected = GetPlaceholderShape(master, type) && (!isHeaderFooterType(type) || isShown(settings.get(), type));
        const drawing::AbstractShape *own = GetPlaceholderShape(page, type);
        return isExpected != bool(own) && !(own && notes->isTextAsGiven(own));
    });
}

unsigned KNotesPage::placeholders()
{
    unsigned found = 0;
    for (size_t i = 0; i < std::size(kNotesPlaceholders); ++i) {
        const drawing::AbstractShape *shape = GetPlaceholderShape(this, kNotesPlaceholders[i]);
        // A text that equals m_text gets no bit. Once it is moved, the mask of a page with an
        // image goes from 1 to 3 and no longer matches its beginning.
        found |= unsigned(shape && !isTextAsGiven(shape)) << i;
    }
    return found;
}

int KNotesPage::getFollowId()
{
    INotesMaster *master = m_presentation->notesMaster();
    return master ? master->getSlideLayer()->getSlideId() : 0;
}

HRESULT KNotesPage::getNotesMaster(INotesMaster **out)
{
    return m_presentation->notesMaster() ? m_presentation->getNotesMaster(out)
                                         : m_presentation->newDefaultNotesMaster(out);
}

// Copies the placeholder's value alone, without place, format or words of the master's shape. It
// doesn't look whether the page has one of this type already; that is up to the caller.
void KNotesPage::copyFirst(INotesMaster *master, PlaceholderType type)
{
    const VynIndividualShape *source = master ? GetPlaceholderShape(master, type) : nullptr;
    if (!source)
        return;
    VynIndividualShape *shape = getShapeTree()->createShapeForPlaceholder(0, -1);
    Placeholder value;
    value.copyFrom(&source->placeholderValue());
    if (type == PlaceholderBody)
        value.removeSize();
    shape->setPlaceholderValue(value);
    // notesText gives null for a shape without a frame, so the body gets one at once.
    if (type == PlaceholderBody)
        shape->makeTextFrame();
}

// The children are counted before anything is added, and the mask and words are taken after all
// are there. A second call would add another image and body, so notesText calls it for an empty
// page only.
HRESULT KNotesPage::createPlaceholdersFromMaster()
{
    tv_stdptr<INotesMaster> master;
    if (FAILED(getNotesMaster(master.put())))
        return E_FAIL;
    const int first = getShapeTree()->childCount();
    copyFirst(master.get(), PlaceholderSlideImage);
    copyFirst(master.get(), PlaceholderBody);
    addShownHeadersFooters(this, master.get());
    m_begunWith.insert(placeholders());
    for (drawing::AbstractShape *shape : collectSlideShapes(this, isHeaderFooterPlaceholder)) {
        auto *own = static_cast<VynIndividualShape *>(shape);
        m_words[own->placeholderType()] = wordsOf(own);
    }
    noteLent(first);
    return S_OK;
}

// Tries the master's body first and makes one of its own when that fails or there is none. The
// result is S_OK in each case, so callers have to look for the body themselves.
HRESULT KNotesPage::ensureNotesBody()
{
    if (GetPlaceholderShape(this, PlaceholderBody))
        return S_OK;
    const int first = getShapeTree()->childCount();
    tv_stdptr<INotesMaster> master;
    getNotesMaster(master.put());
    copyFirst(master.get(), PlaceholderBody);
    if (!GetPlaceholderShape(this, PlaceholderBody)) {
        addNotesBodyPlaceholder(this);
        // This shape may have a place and format of its own, which isAsNew would take for a
        // change; isTextAsGiven compares with this copy instead.
        if (const drawing::AbstractShape *text = GetPlaceholderShape(this, PlaceholderBody))
            m_text = text->data();
    }
    // Only an empty page begins here. With shapes already on it, the mask would pass off a later
    // state as a beginning.
    if (!first)
        m_begunWith.insert(placeholders());
    noteLent(first);
    return S_OK;
}

// Notes nothing while the tree has a recorder, as the children then came with a step.
void KNotesPage::noteLent(int first)
{
    VynShapeTree *tree = getShapeTree();
    for (int i = first; i < tree->childCount() && !tree->recorder(); ++i)
        m_lent.emplace_back(asPlaceholder(tree->childAt(i)));
}

// Moves at most one shape of each type in a call. Of two bodies, the latest lent one that is
// untouched goes to rest; once no body is left, it returns. When no lent one is untouched, both
// stay.
void KNotesPage::keepOneOfEach()
{
    VynShapeTree *tree = getShapeTree();
    for (const PlaceholderType type : kNotesPlaceholders) {
        const auto isOne = [type](drawing::AbstractShape *shape) { return asPlaceholder(shape) && asPlaceholder(shape)->placeholderType() == type; };
        const std::vector<drawing::AbstractShape *> there = collectSlideShapes(this, isOne);
        // m_lent also has shapes that are off the page by now, so each is first looked for among
        // those there.
        const auto mayRest = [&](const auto &lent) { return std::count(there.begin(), there.end(), lent.get()) && isUntouched(lent.get()); };
        const auto last = std::find_if(m_lent.rbegin(), m_lent.rend(), mayRest);
        const auto rested = std::find_if(m_resting.rbegin(), m_resting.rend(), [&](const auto &lent) { return isOne(lent.get()); });
        if (there.size() > 1 && last != m_lent.rend()) {
            tree->removeChild(last->get());
            m_resting.push_back(*last);
        } else if (there.empty() && rested != m_resting.rend()) {
            tree->addChild(rested->get());
            // Turns the reverse iterator into a forward one to the same element: for the last of
            // three, at 2, next stands at 1, and its base is 2 again.
            m_resting.erase(std::next(rested).base());
        }
    }
}

// The cast cuts fractions off, so 7200.9 becomes 7200. `out` is left as it was when either size
// can't be read.
HRESULT KNotesPage::getPageBounds(RECT *out)
{
    float width = 0, height = 0;
    IPageSetup *page = m_presentation->pageSetup();
    if (FAILED(page->getNotesWidth(&width)) || FAILED(page->getNotesHeight(&height)))
        return E_FAIL;
    *out = { 0, 0, static_cast<int>(width), static_cast<int>(height) };
    return S_OK;
}
