/*
 * Keeps the shapes of one page and lets everything that hangs on them go along: placeholders that
 * follow those of a master or layout, charts and diagrams, connectors, effects and the host. Hooks
 * that run before a change note what can't be found out later, such as former places. Those after
 * it compare and tell others, and the end of a transaction settles what needs all the changes
 * together. Replayed changes mostly pass by these steps, as they bring their results with them.
 * The slide may be null, so it is checked before use in the hooks.
 */
#include "vyn/model/shapes/shape_tree.h"

#include "core/base/units.h"
#include "core/chart/user_shapes.h"
#include "core/drawing/api_factory.h"
#include "core/drawing/connector.h"
#include "core/drawing/lent_color.h"
#include "core/drawing/shape_place.h"
#include "core/layer/change_hints.h"
#include "core/layer/data_change.h"
#include "core/layer/visual.h"
#include "core/smartart/diagram.h"
#include "core/text/text_filter_helper.h"
#include "vyn/model/design/legibility.h"
#include "vyn/model/document/animation_keeper.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation_host.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/layouts/drawn_on_pictures.h"
#include "vyn/model/layouts/header_footer_placeholders.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/shapes/chart_shapes.h"
#include "vyn/model/shapes/client_data.h"
#include "vyn/model/shapes/fit_text.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/release_placeholder.h"
#include "vyn/model/shapes/shape_creation.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_resize.h"

#include <map>
#include <set>

using drawing::AbstractShape;
using zbase::tv_stdptr;

// One maker for all trees, called when a tree is first asked for its factory.
static VynShapeTree::ApiFactoryMaker s_makeApiFactory = nullptr;

VynShapeTree::VynShapeTree() = default;
VynShapeTree::~VynShapeTree() = default;

void VynShapeTree::setApiFactoryMaker(ApiFactoryMaker maker)
{
    s_makeApiFactory = maker;
}

// Made at the first call and owned by the tree. Until a maker is set the result is null, and a
// later call tries again; a factory that is there already stays, even if the maker changes.
drawing::ShapeTreeApiFactory *VynShapeTree::getApiFactory()
{
    if (!m_apiFactory && s_makeApiFactory)
        m_apiFactory.reset(s_makeApiFactory(this));
    return m_apiFactory.get();
}

void VynShapeTree::init(IKDrawingDataMgr *data, ISlideBase *slide)
{
    ShapeTree::init(data, true);
    m_slide = slide;
}

SlideLayer *VynShapeTree::getSlideLayer() const
{
    return m_slide ? m_slide->getSlideLayer() : nullptr;
}

// --- New shapes

void VynShapeTree::addRecords(AbstractShape *shape)
{
    // A tree that was given no slide looks for the page it belongs to. With neither, the shape
    // gets no client data and no anchor.
    ISlideBase *page = m_slide ? m_slide : getSlideBase(this);
    if (!page)
        return;
    tv_stdptr<IKPresClientData> data;
    page->createClientData(shape, data.put());
    shape->AdviseClientData(data.get());
    tv_stdptr<IKClientAnchor> anchor;
    page->createClientAnchor(shape, anchor.put());
    shape->AdviseClientAnchor(anchor.get());
}

drawing::ShapeTree *VynShapeTree::createUserShapeTree()
{
    auto *tree = new VynChartUserShapeTree;
    tree->init(drawingDataMgr(), nullptr);
    return tree;
}

drawing::KDynamicShapeFactory *VynShapeTree::createDynamicShapeFactory()
{
    return new VynDynamicShapeCreatorFactory(this);
}

// The kind of page decides on the class, and the first argument plays no part. Every branch makes
// a VynIndividualShape or one derived from it; createShapeForPlaceholder relies on that for its
// cast.
AbstractShape *VynShapeTree::_createIndividualShape(int, int index)
{
    if (!m_slide || !m_slide->isMasterKind())
        return place(new VynIndividualShape, index);
    const bool isLayout = getSlideLayer()->getLayerType() == LayerType::SlideLayout;
    return place<VynIndividualShape>(isLayout ? static_cast<VynIndividualShape *>(new VynLayoutIndividualShape)
                                              : new VynMasterIndividualShape, index);
}

drawing::GroupShape *VynShapeTree::_createGroupShape(int index)
{
    return place(new VynGroupShape, index);
}

VynIndividualShape *VynShapeTree::createShapeForPlaceholder(int type, int index)
{
    auto *shape = static_cast<VynIndividualShape *>(_createIndividualShape(type, index));
    shape->setLock(drawing::LockGroup, true);
    return shape;
}

// Only number 0 on a layout gives the effective background, which may come from elsewhere than the
// layout. Any other number, and any number on other pages, gives the page's own background 0.
drawing::BackgroundShape *VynShapeTree::getBackground(int which)
{
    if (!m_slide)
        return nullptr;
    const bool isLayout = getSlideLayer()->getLayerType() == LayerType::SlideLayout;
    return which == 0 && isLayout ? m_slide->getEffectiveBackground() : m_slide->getBackground(0);
}

// --- Followers

using Followers = std::map<const VynIndividualShape *, std::vector<VynIndividualShape *>>;
// Holds a value only while a KeptFollowers lives on this thread. Without one, placeholderFollowers
// searches at every call. The inner maps are filled at the first question about a page.
static thread_local std::optional<std::map<const ISlideBase *, Followers>> s_keptFollowers; ///< by page

KeptFollowers::KeptFollowers() { s_keptFollowers.emplace(); }
KeptFollowers::~KeptFollowers() { s_keptFollowers.reset(); }

/// Text frames come by themselves whenever somebody looks.
static void forgetFollowers(const AbstractModel *changed)
{
    // Everything goes, not just one page's entry, since a shape on a slide may concern the lists
    // of its layout and of its master alike.
    if (s_keptFollowers && changed->getModelType() != ModelType::TextFrame)
        s_keptFollowers->clear();
}

/// Calls back with each placeholder that may inherit from one of this page, and the one that it follows.
template <class Found>
static void eachFollower(ISlideBase *page, Found found)
{
    // Slides look past a layout that has no such placeholder.
    for (ISlideBase *follower : allFollowingSlides(page)) {
        // Only the top level of each tree is searched, so placeholders inside of groups don't
        // count as followers.
        const VynShapeTree *tree = follower->getShapeTree();
        for (int i = 0; tree && i < tree->childCount(); ++i) {
            if (VynIndividualShape *candidate = asPlaceholder(tree->childAt(i)))
                found(candidate, candidate->follow());
        }
    }
}

// Empty for shapes on slides, as only masters and layouts are followed. While followers are kept,
// the first question about a page sorts all its followers in one pass, and further ones just look
// them up. The result is a copy, so a caller may change the followers in a way that ends their
// following while it goes through them.
std::vector<VynIndividualShape *> placeholderFollowers(const VynIndividualShape *shape)
{
    std::vector<VynIndividualShape *> found;
    ISlideBase *page = shape->getSlideBase();
    if (!page || !page->isMasterKind())
        return found;
    if (!s_keptFollowers) {
        eachFollower(page, [&](VynIndividualShape *candidate, const VynIndividualShape *followed) {
            if (followed == shape)
                found.push_back(candidate);
        });
        return found;
    }
    auto known = s_keptFollowers->find(page);
    if (known == s_keptFollowers->end()) {
        Followers all;
        eachFollower(page, [&](VynIndividualShape *candidate, const VynIndividualShape *followed) { all[followed].push_back(candidate); });
        known = s_keptFollowers->emplace(page, std::move(all)).first;
    }
    const auto own = known->second.find(shape);
    return own == known->second.end() ? found : own->second;
}

static VynIndividualShape *asPlaceholder(AbstractModel *model)
{
    return asPlaceholder(dynamic_cast<AbstractShape *>(model));
}

// --- What happens to the shapes

/// Texts that changed, in this layer and those below.
static void collectTexts(const AbstractLayerTransaction &changes, std::vector<AbstractModel *> &found)
{
    // The hint is asked for as well, because a text frame may also be listed for a change that
    // leaves its words as they were.
    for (AbstractModel *model : changes.getModifyModels()) {
        if (model->getModelType() == ModelType::TextFrame && changes.hintsOf(model) & ChangeHint::Text)
            found.push_back(model);
    }
    for (const AbstractLayerTransaction *inner : changes.getSubLayerTransactions())
        collectTexts(*inner, found);
}

/// Placeholders of a master or layout whose place or letters changed, here and in the layers below.
static void collectPlaceholders(const AbstractLayerTransaction &changes, std::set<const VynIndividualShape *> &found)
{
    constexpr unsigned Matters = ChangeHint::Anchor | ChangeHint::TextLayout;
    for (AbstractModel *model : changes.getModifyModels()) {
        // A changed text frame stands for the shape that it lies in. The set keeps a placeholder
        // once, even if both shape and frame have changed.
        const AbstractModel *shape = model->getModelType() == ModelType::TextFrame ? model->getParent() : model;
        const VynIndividualShape *placeholder = asPlaceholder(const_cast<AbstractModel *>(shape));
        if (placeholder && changes.hintsOf(model) & Matters)
            found.insert(placeholder);
    }
    for (const AbstractLayerTransaction *inner : changes.getSubLayerTransactions())
        collectPlaceholders(*inner, found);
}

/// The shapes of this tree that came or changed, also by something inside of them.
static void collectShapes(const AbstractLayerTransaction &changes, const VynShapeTree *tree, std::vector<ObjectRef<AbstractShape>> &found)
{
    // What was changed and what came or went are listed apart, so both go into one list. From each
    // model the way leads up through the parents to the nearest shape of this tree; a model that
    // has none on its way, such as one taken out, drops out.
    std::vector<AbstractModel *> models = changes.getModifyModels();
    for (int i = 0; i < changes.getSubTransactionCount(); ++i)
        models.push_back(changes.getSubTransaction(i)->getModel());
    for (AbstractModel *model : models) {
        const auto isOwn = [tree](AbstractModel *at) {
            auto *shape = dynamic_cast<AbstractShape *>(at);
            return shape && shape->shapeTree() == tree;
        };
        while (model && model != tree && !isOwn(model))
            model = model->getParent();
        // Only repetitions in a row are left out. A shape may stand in the list twice if changes
        // of another one lie between.
        if (model && model != tree && (found.empty() || found.back().get() != model))
            found.emplace_back(static_cast<AbstractShape *>(model));
    }
    for (const AbstractLayerTransaction *inner : changes.getSubLayerTransactions())
        collectShapes(*inner, tree, found);
}

/// Whether a master that was there before is drawn or written otherwise. With other colours, its slides have been looked after already.
static bool changesFormer(const AbstractLayerTransaction &changes, const std::vector<ObjectRef<AbstractShape>> &shapes)
{
    // A new rectangle alone gives false: it is the only shape, and it is among those that came. A
    // new text frame in an older shape gives true, since the frame came but the shape around it
    // did not.
    const std::vector<AbstractModel *> &changed = changes.getModifyModels();
    if (std::any_of(changed.begin(), changed.end(), [&changes](const AbstractModel *model) { return changes.hintsOf(model) & ChangeHint::Theme; }))
        return false;
    std::set<const AbstractModel *> came;
    for (int i = 0; i < changes.getSubTransactionCount(); ++i) {
        const AbstractModel *model = changes.getSubTransaction(i)->getModel();
        // Without a parent at the end, the model has been taken out, and that changes the look for
        // sure.
        if (!model->getParent())
            return true;
        came.insert(model);
    }
    return std::any_of(shapes.begin(), shapes.end(), [&came](const auto &shape) { return !came.count(shape.get()); });
}

/// Charts and the like on slides, which go where their places go, with what is drawn on them. Only while a transaction moves places
/// of a layout or master.
struct ObjectsInPlaces {
    std::vector<ObjectRef<VynIndividualShape>> objects;
    std::map<const ISlideBase *, DrawnOnPictures> drawn;
};
// An entry is made before a place changes and taken out in onSelfAfterTransaction, whichever way
// the transaction ends, so that nothing is left over for the next one.
static thread_local std::map<const VynShapeTree *, ObjectsInPlaces> s_inPlaces;

// Has to run while the place is still the former one, as afterwards an object no longer lies where
// its placeholder was. A place may change several times in a transaction: an object already known
// is not added again, and try_emplace keeps what was noted for a slide the first time.
static void rememberObjects(const VynShapeTree *tree, const VynIndividualShape *place)
{
    auto &[objects, drawn] = s_inPlaces[tree];
    for (VynIndividualShape *follower : placeholderFollowers(place)) {
        // Whoever changes a whole design looks after the slides.
        if (!s_keptFollowers && !follower->getSlideBase()->isMasterKind() && holdsObject(follower))
            drawn.try_emplace(follower->getSlideBase(), follower->getSlideBase());
        const auto isSame = [follower](const auto &known) { return known.get() == follower; };
        if (!follower->getSlideBase()->isMasterKind() && std::none_of(objects.begin(), objects.end(), isSame) && isObjectInPlace(follower))
            objects.emplace_back(follower);
    }
}

// Objects that have been removed or follow nothing by now are left where they are. What is drawn
// on them comes last, when the objects have reached their new places.
static void moveObjects(const ObjectsInPlaces &moved)
{
    for (const auto &object : moved.objects) {
        if (object && object->getParent() && object->follow())
            applyPlaceholderToShape(object.get(), object->follow());
    }
    for (const auto &[slide, drawn] : moved.drawn)
        drawn.follow();
}

static bool isOfSlide(ISlideBase *page) { return page && page->getCategory() == CategorySlide; }

void VynShapeTree::onSelfAfterTransaction(ZavTransactionType type)
{
    m_knownPlaceholders.reset(); // replays bring back former ones, and shapes may have changed their order
    ShapeTree::onSelfAfterTransaction(type);
    // Taken out before the kinds of transaction part ways, so that one that is not committed
    // doesn't leave its places behind.
    const auto moved = s_inPlaces.extract(this);
    // From here on shapes are changed, which belongs in a commit only. Otherwise what was noted is
    // dropped, and a notes page is looked through for doubles.
    if (type != TransactionCommitting) {
        m_lentWords.forget();
        m_handedOnTexts = {};
        if (m_slide && m_slide->getCategory() == CategoryNotesPage)
            static_cast<INotesPage *>(m_slide)->keepOneOfEach();
        return;
    }
    // Handing on texts and moving objects change further shapes. They therefore come before the
    // changes are gathered below.
    m_handedOnTexts.handOn();
    if (moved)
        moveObjects(moved.mapped());
    std::vector<AbstractModel *> texts;
    if (const AbstractLayerTransaction *changes = getTrans())
        collectTexts(*changes, texts);
    // Letters that are typed on a master stand on no slide.
    if (m_slide && m_slide->isMasterKind() && getTrans() && !txIsTyping()) {
        // Many placeholders may have changed at once, and with this their followers are found in
        // one pass over the slides instead of one for each.
        const KeptFollowers followers;
        std::set<const VynIndividualShape *> changed;
        // Both changed and new placeholders may be found here, and the loop below takes the new
        // ones out again. Models that are no placeholders give null there, which is never in the
        // set.
        collectPlaceholders(*getTrans(), changed);
        // Slides that come in with a new master are fitted already.
        for (int i = 0; i < getTrans()->getSubTransactionCount(); ++i)
            changed.erase(asPlaceholder(getTrans()->getSubTransaction(i)->getModel()));
        // A master's followers include placeholders on layouts, which are passed over: only texts
        // on slides are fitted. The connectors come after the fitting, so that they meet the shape
        // as it is then.
        for (const VynIndividualShape *placeholder : changed) {
            for (VynIndividualShape *follower : placeholderFollowers(placeholder)) {
                if (follower->getSlideBase()->isMasterKind())
                    continue;
                fitText(follower);
                KConnectHelper2::UpdateAllConnections(follower);
            }
        }
    }
    drawing::smartart::followTexts(texts);
    // Gathered after followTexts, which may lay out diagrams anew. Each step of the loop can do
    // the same and throw out shapes that are still ahead in the list; hence the references instead
    // of bare pointers, and the question about the tree at each turn.
    std::vector<ObjectRef<AbstractShape>> shapes;
    if (const AbstractLayerTransaction *changes = getTrans())
        collectShapes(*changes, this, shapes);
    for (const auto &shape : shapes) {
        if (shape->shapeTree() != this)
            continue; // a diagram that was laid out anew had no use for it
        drawing::smartart::followFrame(shape.get());
        chart::followFrame(shape.get());
    }
    // A slide sees to its own shapes. A master or layout concerns all slides below it, which is
    // much work, so it is done only if colours may be lent at all, nobody is typing, and something
    // that was there before has changed. Layouts among the followers are passed over.
    if (isOfSlide(m_slide))
        m_lentWords.keepSeen(m_slide, shapes);
    else if (m_slide && m_slide->isMasterKind() && getTrans() && drawing::mayBeLent() && !txIsTyping() && changesFormer(*getTrans(), shapes)) {
        for (ISlideBase *slide : allFollowingSlides(m_slide)) {
            if (isOfSlide(slide))
                giveColorsBack(slide);
        }
    }
}

void VynShapeTree::beforeInsertModelInTransaction(AbstractModel *parent, AbstractModel *model, int index)
{
    // The text frame of a prompt comes by itself whenever somebody looks.
    const auto *shape = dynamic_cast<const AbstractShape *>(parent);
    // Returning before the base class hears of the frame keeps mere looking at a prompt from
    // counting as an insertion.
    if (model->getModelType() == ModelType::TextFrame && shape && isFakeTextFrameSp(shape))
        return;
    ShapeTree::beforeInsertModelInTransaction(parent, model, index);
}

/// What took its place and look from this placeholder keeps them, and doesn't turn to another one of the layout.
static void detachFollowers(VynIndividualShape *placeholder)
{
    constexpr uint32_t NoIndex = 0xFFFFFFFF;
    ISlideBase *page = placeholder->getSlideBase();
    const bool isOfLayout = page && page->getSlideLayer()->getLayerType() == LayerType::SlideLayout;
    // The look is handed over while the follower still finds the placeholder. Only then does its
    // index change: on a layout, one with index 11 takes over form and place and ends with
    // 0xFFFFFFFF, so that it matches no other 11 there. Followers of a master's placeholder keep
    // their index.
    for (VynIndividualShape *follower : placeholderFollowers(placeholder)) {
        handOnLook(placeholder, follower);
        if (isOfLayout)
            follower->setPlaceHolderIndex(NoIndex);
    }
}

void VynShapeTree::onLayerAfterAddModel(AbstractModel *parent, AbstractModel *model, int index)
{
    // Dropped before the base class goes on, so that nobody who asks from there gets an answer
    // from before the insertion.
    m_knownPlaceholders.reset();
    forgetFollowers(model);
    ShapeTree::onLayerAfterAddModel(parent, model, index);
}

void VynShapeTree::onLayerBeforeRemoveModel(AbstractModel *parent, AbstractModel *model, int index)
{
    // Taken out, its text no longer knows the sizes that it follows, and would tell another area than it covers.
    const auto *shape = dynamic_cast<const AbstractShape *>(model);
    for (size_t i = 0; shape && !shape->hasGraphicData() && i < model->visuals().size(); ++i) {
        // Told as if the shape were about to move, at a time when its area can still be worked
        // out.
        if (AbstractVisual *visual = model->visuals()[i].visual; !visual->isGeometryDirty())
            visual->beforeChangeModel(model, ChangeHint::Anchor);
    }
    if (shape && isOfSlide(m_slide) && !isTransactionExecuting())
        m_lentWords.noteLeaving(shape);
    VynIndividualShape *placeholder = asPlaceholder(model);
    // The followers are found by the placeholder's page, so this must come before the removal. In
    // a replay the followers' own changes are replayed too and nothing is handed on again.
    if (placeholder && !isTransactionExecuting())
        detachFollowers(placeholder);
    ShapeTree::onLayerBeforeRemoveModel(parent, model, index);
}

void VynShapeTree::onLayerAfterRemoveModel(AbstractModel *model)
{
    m_knownPlaceholders.reset();
    forgetFollowers(model);
    const VynDocumentLayer *document = getDocumentLayer(this);
    IPresentation *presentation = m_slide ? m_slide->getPresentation() : nullptr;
    // The host hears of groups only, and not while the presentation is within an update scope.
    if (dynamic_cast<drawing::GroupShape *>(model) && document && document->host() && presentation
        && !presentation->isInUpdateScope())
        document->host()->groupRemoved();
    ShapeTree::onLayerAfterRemoveModel(model);
}

/// On the page, in EMU.
static QPointF centreOf(const AbstractShape &shape)
{
    // The way through all groups around the shape is included, so centres can be compared even if
    // a group was turned or scaled.
    return drawing::parentToPage(shape).map(drawing::placeOf(shape).center());
}

// Each part notes something that is gone once the change is made: the place for words with lent
// colours, the centre for paths of effects, the former text of headers and footers, and the
// objects lying in a place. None of it is noted in a replay, and what is settled at the end of a
// transaction is noted only if there is a recorder.
void VynShapeTree::onLayerBeforeModelChange(AbstractModel *model, unsigned hints)
{
    const bool isOwnChange = hints & ChangeHint::Anchor && animationKeeper() && m_slide && !isTransactionExecuting();
    const auto *moving = hints & ChangeHint::Anchor && !isTransactionExecuting() ? dynamic_cast<AbstractShape *>(model) : nullptr;
    if (moving && isOfSlide(m_slide))
        m_lentWords.noteLeaving(moving);
    const auto *shape = isOwnChange ? moving : nullptr;
    // Only the first centre is kept until onLayerAfterModelChanged takes it. That method returns
    // early within an update scope, so several moves made there count as one way from the very
    // first place.
    if (shape && !m_formerPlaces.contains(shape->id()) && animationKeeper()->hasLockedPath(m_slide, shape->id()))
        m_formerPlaces.insert(shape->id(), centreOf(*shape));
    VynIndividualShape *placeholder = hints & ChangeHint::Text && m_slide && m_slide->isMasterKind() ? asPlaceholder(model) : nullptr;
    if (placeholder && isHeaderFooterPlaceholder(placeholder) && model->recorder() && !isTransactionExecuting())
        m_handedOnTexts.remember(placeholder);
    VynIndividualShape *place = hints & ChangeHint::Anchor && m_slide && m_slide->isMasterKind() ? asPlaceholder(model) : nullptr;
    if (place && model->recorder() && !isTransactionExecuting())
        rememberObjects(this, place);
    ShapeTree::onLayerBeforeModelChange(model, hints);
}

void VynShapeTree::onLayerAfterModelChanged(AbstractModel *model, unsigned hints)
{
    VynDocumentLayer *document = getDocumentLayer(this);
    IPresentation *presentation = document ? document->getPresentation() : nullptr;
    // Nobody is told within an update scope, neither followers nor the base class. Former centres
    // stay noted for the next change after it.
    if (presentation && presentation->isInUpdateScope())
        return;
    // What a follower inherits has changed with this placeholder, so it passes the same hints on
    // as if it had changed itself.
    if (VynIndividualShape *placeholder = asPlaceholder(model)) {
        for (VynIndividualShape *follower : placeholderFollowers(placeholder))
            follower->notifyModelChanged(hints);
    }
    auto *shape = dynamic_cast<AbstractShape *>(model);
    if (shape && hints & ChangeHint::Anchor && m_formerPlaces.contains(shape->id())) {
        // The way goes on as a share of the slide: on one of 19200 by 10800 twips, a move by 1920
        // to the right gives 0.1, 0. The former centre is taken out, so the next move starts
        // afresh. Resizing about the same centre is no way and isn't told.
        const QPointF way = (centreOf(*shape) - m_formerPlaces.take(shape->id())) / EmuPerTwip;
        const QSizeF size = slideSize(presentation);
        if (!way.isNull() && !size.isEmpty())
            animationKeeper()->shapeMoved(m_slide, shape->id(), { way.x() / size.width(), way.y() / size.height() });
    }
    // The host hears only of changes made directly, not of replayed ones or those that come about
    // while a transaction generates its own.
    if (shape && hints & ChangeHint::Anchor && document && document->host() && !isTransactionExecuting()
        && !duringTransactionGenerativeProcess())
        document->host()->shapeChanged(shape);
    ShapeTree::onLayerAfterModelChanged(model, hints);
}

// Shape may be null, as in the calls below, where several shapes may be concerned. The host is
// told of the slide as a whole in any case.
void VynShapeTree::fireDrawingChange(AbstractShape *shape)
{
    ShapeTree::fireDrawingChange(shape);
    const VynDocumentLayer *document = getDocumentLayer(this);
    if (document && document->host() && m_slide)
        document->host()->slideChanged(m_slide);
}

void VynShapeTree::notifyInsertShapes(const std::vector<AbstractShape *> &shapes)
{
    ShapeTree::notifyInsertShapes(shapes);
    if (animationKeeper() && m_slide && !isTransactionExecuting()) {
        // Only sounds and films get effects by themselves, and each number is sought among all shapes.
        std::vector<unsigned> added;
        for (const AbstractShape *shape : shapes) {
            // A group is passed on whatever it holds, since a sound or film may lie inside of it.
            if (shape->hasMedia() || shape->isGroupShape())
                added.push_back(shape->id());
        }
        if (!added.empty())
            animationKeeper()->shapesAdded(m_slide, added);
    }
    fireDrawingChange(nullptr);
}

// Both lists go together by position, so there must be a hint for each shape.
void VynShapeTree::notifyModifyShapes(const std::vector<AbstractShape *> &shapes, const std::vector<unsigned> &hints)
{
    ShapeTree::notifyModifyShapes(shapes, hints);
    // Undo brings the effects back itself.
    if (animationKeeper() && m_slide && !isTransactionExecuting()) {
        // Effects care here for fill and outline alone; a shape that merely moved is left out, as
        // its way is told by onLayerAfterModelChanged.
        constexpr unsigned Look = ChangeHint::Fill | ChangeHint::Outline;
        std::vector<unsigned> changed;
        for (size_t i = 0; i < shapes.size(); ++i) {
            if (hints[i] & Look)
                changed.push_back(shapes[i]->id());
        }
        if (!changed.empty())
            animationKeeper()->shapesChanged(m_slide, changed);
    }
    fireDrawingChange(nullptr);
}

void VynShapeTree::notifyMoveShapes(const std::vector<AbstractShape *> &shapes)
{
    ShapeTree::notifyMoveShapes(shapes);
    fireDrawingChange(nullptr);
}

// It isn't said which shapes have gone, so the keeper gets only the slide. The host is told last,
// here as after the other changes, when the effects fit the shapes again.
void VynShapeTree::notifyRemovedShapes()
{
    ShapeTree::notifyRemovedShapes();
    // Undo brings the effects back itself.
    if (animationKeeper() && m_slide && !isTransactionExecuting())
        animationKeeper()->shapesRemoved(m_slide);
    fireDrawingChange(nullptr);
}
