/*
 * Connects a slide's data with its views, its window and the host of the presentation. A commit
 * that touches the background or the slide itself is reported to the host, and a changed theme
 * runs through the shapes of the slide and then through all that follow it. When a window leaves a
 * slide, the slide takes the next number of a common counter; when the window shows another one,
 * that order decides which slides keep the data of their views. Contexts, global data and text
 * environment are made when they are first asked for.
 */
#include "vyn/model/slides/slide_layer.h"

#include "core/base/com_object.h"
#include "core/layer/change_hints.h"
#include "core/maths/math_tree.h"
#include "core/store/trans_command.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream_face.h"
#include "vyn/model/design/legibility.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_host.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_context.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_selections.h"
#include "vyn/model/text/text_environment.h"

#include <algorithm>

// The constructor adds one and the destructor takes one away, so this is the number of slide
// layers alive.
std::atomic<int> SlideLayer::s_class_type_counter { 0 };

// --- Contexts

NormalSlideContext::NormalSlideContext(SlideLayer *slide, AbstractContext *view)
    : m_slide(slide)
    , m_view(view)
    , m_layoutType(view->getLayoutType())
    , m_visualDescriptor(view->getVisualDescriptor())
    , m_selDescriptor(view->getSelDescriptor())
{
}

// A theme set on the context goes before the slide's own, so one view can show other colours while
// the slide keeps its theme. Null when there is neither.
drawing::IThemeAgent *NormalSlideContext::getTheme() const
{
    if (m_theme)
        return m_theme;
    ISlideBase *slide = getSlide();
    return slide ? slide->getThemeAgent() : nullptr;
}

// Masters get their own class of context, every other kind the normal one. The result belongs to
// m_contexts, so callers must not delete it.
AbstractContext *SlideLayer::allotContext(AbstractContext *viewContext)
{
    std::unique_ptr<AbstractContext> context;
    if (LayerType::isMasterKind(getLayerType()))
        context = std::make_unique<MasterSlideContext>(this, viewContext);
    else
        context = std::make_unique<NormalSlideContext>(this, viewContext);
    // The visual descriptor is the key. A second context with the same descriptor destroys the
    // first one here, and pointers to that one are no longer valid.
    auto &place = m_contexts[context->getVisualDescriptor()];
    place = std::move(context);
    return place.get();
}

// --- What the slide's parts ask for

VynSlideGlobalData::VynSlideGlobalData(SlideLayer *slide)
    : AbstractGlobalData(slide)
    , m_slide(slide)
{
}

VynSlideGlobalData::~VynSlideGlobalData() = default;

IKTextEnv *VynSlideGlobalData::getTextEnv()
{
    // Made at the first call that finds a document. Before that the result is null and nothing is
    // remembered, so a later call tries again.
    auto *presentation = m_textEnv ? nullptr : static_cast<KPresentation *>(getDocumentLayer(m_slide));
    if (presentation && presentation->document())
        m_textEnv.attach(zbase::KComObject<KTextEnv>::create(presentation->document(), m_slide->getSlide()));
    return m_textEnv.get();
}

drawing::IThemeAgent *VynSlideGlobalData::getThemeAgent()
{
    return m_slide->getSlide()->getThemeAgent();
}

bool VynSlideGlobalData::getFlag(int key)
{
    // Looked up with find, as the index operator would add an entry for each key that is merely
    // asked for. A key that was never set reads as false.
    const auto found = m_flags.find(key);
    return found != m_flags.end() && found->second;
}

void VynSlideGlobalData::setFlag(int key, bool value)
{
    m_flags[key] = value;
}

// --- The slide

SlideLayer::SlideLayer(ISlideBase *slide)
    : DefaultLayer(static_cast<AbstractModel *>(this))
    , m_slide(slide)
{
    ++s_class_type_counter;
}

SlideLayer::~SlideLayer()
{
    --s_class_type_counter;
}

VynShapeTree *SlideLayer::createShapeTree()
{
    return m_shapeTree = adopt(this, new VynShapeTree);
}

AbstractSelection *SlideLayer::createSelection(int selectionId)
{
    return new SlideSelection(selectionId);
}

AbstractGlobalData *SlideLayer::getGlobalData()
{
    if (!m_globalData)
        m_globalData = std::make_unique<VynSlideGlobalData>(this);
    return m_globalData.get();
}

// Null while the model is not below a document layer, for example before a slide is added; callers
// have to ask.
static IPresentationHost *hostOf(const AbstractModel *model)
{
    const VynDocumentLayer *document = getDocumentLayer(model);
    return document ? document->host() : nullptr;
}

void SlideLayer::onSelfAfterTransaction(ZavTransactionType type)
{
    // Only a commit with a transaction goes on; all other calls end here.
    const AbstractLayerTransaction *changes = type == TransactionCommitting ? getTrans() : nullptr;
    if (!changes)
        return;
    // Changes in layers below are in transactions of their own, so the models of these are added
    // to the ones changed directly.
    std::vector<AbstractModel *> models = changes->getModifyModels();
    for (int i = 0; i < changes->getSubTransactionCount(); ++i)
        models.push_back(changes->getSubTransaction(i)->getModel());
    const bool isOwn = std::any_of(models.begin(), models.end(), [](const AbstractModel *model) { return model->getModelType() == ModelType::Background; });
    if (isOwn && m_slide->getCategory() == CategorySlide)
        keepLentSeen(m_slide);
    // The slide itself changes when it shows or hides what it follows.
    if (isOwn || std::count(models.begin(), models.end(), this))
        onBackgroundChanged();
}

void SlideLayer::onBackgroundChanged()
{
    if (IPresentationHost *host = hostOf(this))
        host->slideChanged(m_slide);
}

/// Shapes look their colours and styles up again, here and in everything that follows the slide.
static void refreshTheme(SlideLayer *slide)
{
    const VynShapeTree *tree = slide->getShapeTree();
    for (int i = 0; tree && i < tree->childCount(); ++i)
        tree->childAt(i)->OnThemeChange();

    // A normal slide passes the change on to its notes page and stops, as no other page follows
    // it.
    if (auto *normal = dynamic_cast<ISlide *>(slide->getSlide())) {
        if (INotesPage *notes = normal->getNotesPage())
            refreshTheme(notes->getSlideLayer());
        return;
    }
    // Takes only direct followers. A master reaches its layouts, and each layout then its slides,
    // so a slide is not refreshed once for the master and again for its layout.
    for (ISlideBase *follower : followingSlides(slide->getSlide()))
        refreshTheme(follower->getSlideLayer());
}

void SlideLayer::onThemeChanged()
{
    refreshTheme(this);
    notifyModelChanged(ChangeHint::Theme); // the background has the colours, too, and what the slide shows of its master
    IPresentation *presentation = m_slide->getPresentation();
    IPresentationHost *host = hostOf(this);
    // Within an update scope the host is not told; the shapes and the views have had their notice
    // by then.
    if (host && presentation && !presentation->isInUpdateScope())
        host->themeChanged(m_slide);
}

namespace {

/// The theme is in the records; what was derived from it is made anew after undo and redo.
class KStyleChangeTransCommand : public IKTransCommand {
    Z_MAP_BEGIN(KStyleChangeTransCommand)
    Z_ITEM(IKTransCommand)
    Z_MAP_END
public:
    explicit KStyleChangeTransCommand(SlideLayer *slide)
        : m_slide(slide)
    {
    }
    HRESULT Redo() override { return refresh(); }
    HRESULT Undo() override { return refresh(); }
    HRESULT GetType(int *out) override
    {
        constexpr int StyleChange = 0x70078;
        *out = StyleChange;
        return S_OK;
    }

protected:
    ~KStyleChangeTransCommand() = default;

private:
    // Undo and redo do the same: neither carries a theme, both just derive everything from what
    // the records hold at that moment.
    HRESULT refresh()
    {
        m_slide->onThemeChanged();
        return S_OK;
    }
    // A reference: the slide may be removed later, and only the history keeps it then.
    ObjectRef<SlideLayer> m_slide;
};

}

HRESULT SlideLayer::createThemeChangeCommand(IKTransCommand **out)
{
    *out = zbase::KComObject<KStyleChangeTransCommand>::create(this);
    return S_OK;
}

// Gives a list of its own, so callers can destroy what belongs to a view without walking visuals()
// meanwhile. The layout types that count are 13 and 0 to 7 without 3.
std::vector<AbstractContext *> SlideLayer::viewsOfWindow(int selectionId) const
{
    std::vector<AbstractContext *> views;
    for (const ViewVisual &entry : visuals()) {
        const int view = entry.context->getLayoutType();
        const bool showsOneSlide = view == 13 || (view >= 0 && view <= 7 && view != 3);
        if (showsOneSlide && entry.context->getSelDescriptor() == selectionId)
            views.push_back(entry.context);
    }
    return views;
}

/// What its views keep, in the letters of ordinary lines.
static int64_t lettersBelow(const AbstractModel *model)
{
    constexpr int Model = 50, Line = 12, Place = 40; // also empty ones
    const auto *frame = dynamic_cast<const drawing::AbstractTextFrame *>(model);
    const QString text = frame && frame->textstream() ? frame->textstream()->text() : QString();
    // Marks count on top of their own letter. A model with two letters and a paragraph mark makes
    // 50 + 3 + 12 = 65, and its children are added to that.
    int64_t count = Model + text.size();
    for (const QChar letter : text)
        count += letter == QChar(omath::EndMark) ? Place : letter == QChar(TxParagraphMark) || letter == QChar(TxLineBreak) ? Line : 0;
    for (const AbstractModel *child : model->children())
        count += lettersBelow(child);
    return count;
}

/// People go back and forth, so a window keeps what it made of the slides seen last, as long as their layouts take little room.
void SlideLayer::forgetLongUnseen(int selectionId)
{
    constexpr int64_t MostLetters = 1000000; // 150 MB
    if (!getParent())
        return;
    std::vector<SlideLayer *> others;
    for (AbstractModel *sibling : getParent()->children()) {
        auto *slide = dynamic_cast<SlideLayer *>(sibling); // notes lie beside the shapes of their slide
        if (slide && slide != this && !slide->viewsOfWindow(selectionId).empty())
            others.push_back(slide);
    }
    if (others.empty())
        return;
    // Latest first. A slide that no window has left yet has 0 in m_lastSeen and comes last.
    std::sort(others.begin(), others.end(), [](const SlideLayer *a, const SlideLayer *b) { return a->m_lastSeen > b->m_lastSeen; });
    // The last one stays in any case: what led away from it may still be at work there.
    int64_t letters = others.front()->m_letters = lettersBelow(others.front());
    for (auto slide = others.begin() + 1; slide != others.end(); ++slide) {
        // Only the slide at the front is measured anew; the others add what was found when they
        // were at the front. With 600000, 300000 and 200000 letters the sum passes the limit at
        // the third, which loses its views in this window. The sum never shrinks, so all slides
        // after it lose theirs, too, however small they are.
        letters += (*slide)->m_letters;
        if (letters <= MostLetters)
            continue;
        for (AbstractContext *view : (*slide)->viewsOfWindow(selectionId))
            (*slide)->destroyDataOfView(view);
    }
}

// Leaving a slide only closes what its views have open and notes the order. Data is given up
// later, when the window shows the next slide.
void SlideLayer::onDisplaySlideChanged(int selectionId, DisplaySlideChangeState state)
{
    if (state == Shown) {
        forgetLongUnseen(selectionId);
        return;
    }
    // One counter for all slides and windows, so that the numbers can be compared. The first slide
    // left gets 1.
    static int64_t slidesLeft = 0;
    m_lastSeen = ++slidesLeft;
    for (AbstractContext *context : viewsOfWindow(selectionId))
        leaveUILOfView(context);
    if (IPresentationHost *host = hostOf(this))
        host->deactivateFormControls();
}
