/*
 * Finds what clicks and hovering do on a slide, and which shape a point meets. slideActions() goes
 * from the slide down to its layout and master as long as each shows the shapes of the next, and
 * takes the words of each layer before its shapes; addWords() and addActions() turn records into
 * actions through actionOf(). shapeAt() walks the shapes of the slide from the last to the first,
 * asking its caller where the point lies for each. The lookups by number go down the same layers
 * for media and moving pictures, and slideOfAction() resolves the target of a link.
 */
#include "vyn/show/player/slide_actions.h"

#include "core/base/budget.h"
#include "core/base/strings.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/picture_tools.h"
#include "core/drawing/shape.h"
#include "core/paint/variant_image.h"
#include "vyn/animation/timing/time_line.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/macros/macro_store.h"
#include "vyn/automation/shapes/actions/action_settings.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/model/document/macros.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/records/hyperlinks.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/show/player/slide_parts.h"
#include "vyn/view/images/slide_image_generator.h"
#include "vyn/view/panes/pane_lookups.h"

using drawing::AbstractShape;

static KEzuSoundEffect soundOf(IKActionSettingImpl *record)
{
    KEzuSoundEffect sound;
    zbase::tv_stdptr<IKExObjAtom> medium;
    // A sound with data goes before the wish to stop the previous one.
    if (SUCCEEDED(record->GetSound(medium.put())) && medium && medium->data())
        sound = { KEzuSoundEffect::Plays, medium->text(MediaName), medium->data(), false, 1 };
    else if (record->GetStopSound())
        sound.kind = KEzuSoundEffect::StopsPrevious;
    return sound;
}

/// Nothing when the record says nothing.
static SlideAction actionOf(IKActionSettingImpl *record, ISlideBase *page)
{
    SlideAction made;
    // Negative values count as no action.
    made.kind = qMax(0, record->GetAction());
    made.sound = soundOf(record);
    zbase::tv_stdptr<IKHyperlink> link;
    if (SUCCEEDED(record->GetHyperlink(link.put())) && link) {
        made.address = toQString(link->GetAddress());
        made.slide = toQString(link->GetSubAddress());
        made.tip = toQString(link->GetScreenTip());
    }
    // For these two what is to run replaces the address of a link that may have been read above.
    if (made.kind == RunProgram || made.kind == RunMacro)
        made.address = toQString(record->GetRun());
    // A macro of the page itself goes first. Only when there is none is the address checked for a
    // guest mark.
    if (const QString own = made.kind == RunMacro && page ? macroOfPage(page, made.address) : QString(); !own.isEmpty())
        made.address = own;
    else if (made.kind == RunMacro && !guestMarkOf(made.address).isEmpty())
        made.address = guestMacro(made.address, {}); // files may say that it came with any page
    made.show = toQString(record->GetSlideShowName());
    made.returns = record->GetShowAndReturn();
    return made;
}

// A sound alone is enough, even where the click leads nowhere.
static bool doesSomething(const SlideAction &action)
{
    return action.kind != NoAction || action.sound.kind != KEzuSoundEffect::None;
}

static void addWords(ISlideBase *page, const SlideTextActions &words, int pagesAbove, std::vector<SlideAction> &found)
{
    for (const auto event : { SlideAction::OnClick, SlideAction::OnHover }) {
        zbase::tv_stdptr<IKActionSettingImpl> record;
        // Words with only one of the two events have no record for the other.
        if (FAILED(words.actions->GetItem(event, record.put())) || !record)
            continue;
        SlideAction made = actionOf(record.get(), page);
        made.place = words.rect;
        made.event = event;
        made.textOf = words.shape;
        made.paragraph = words.paragraph;
        made.pagesAbove = pagesAbove;
        // Links on words may come without an action of their own; the address or the place in the
        // show is proof enough.
        if (made.kind == NoAction && !(made.address + made.slide).isEmpty())
            made.kind = OpenLink;
        if (doesSomething(made))
            found.push_back(made);
    }
}

/// The button "CommandButton1" of other programs runs the macro CommandButton1_Click, where its page or the presentation has one.
static QString clickMacro(const AbstractShape *shape)
{
    // A control that belongs to no page has no macro to look up.
    return shape->isControlShape() && getSlideBase(shape) ? macroOfControl(shape) : QString();
}

static void addActions(AbstractShape *shape, int pagesAbove, std::vector<SlideAction> &found)
{
    // Returning here leaves out the members of a hidden group as well.
    if (shape->isHidden() || (pagesAbove && shape->isPlaceholder())) // slides show their own
        return;
    const auto &children = shape->children();
    // Members come before their group and later ones before earlier ones, the order in which
    // shapeAt() searches, too. Whoever takes the first match thus gets the innermost.
    for (auto child = children.rbegin(); child != children.rend(); ++child) {
        if (auto *inner = dynamic_cast<AbstractShape *>(*child))
            addActions(inner, pagesAbove, found);
    }
    for (const auto event : { SlideAction::OnClick, SlideAction::OnHover }) {
        const ShapeAction action(shape, event);
        const auto record = action.record();
        SlideAction made;
        if (record)
            made = actionOf(record.get(), getSlideBase(shape));
        if (made.kind == RunVerb && !shape->isOleObjectShape()) // else a click there would be lost
            made.kind = NoAction;
        // Must follow the check of verbs, which may just have emptied the action. A click that has
        // a sound or an action of its own keeps it, and hovering never runs a control's macro.
        if (const QString macro = event == SlideAction::OnClick && !doesSomething(made) ? clickMacro(shape) : QString(); !macro.isEmpty()) {
            made.kind = RunMacro;
            made.address = macro;
        }
        made.place = clickedPlace(shape);
        made.event = event;
        made.shape = shape->id();
        made.pagesAbove = pagesAbove;
        if (doesSomething(made))
            found.push_back(made);
    }
}

// Looks into groups, too, and passes over models that aren't shapes.
static AbstractShape *findShape(const std::vector<AbstractModel *> &shapes, unsigned id)
{
    for (AbstractModel *model : shapes) {
        auto *shape = dynamic_cast<AbstractShape *>(model);
        AbstractShape *found = !shape ? nullptr : shape->id() == id ? shape : findShape(shape->children(), id);
        if (found)
            return found;
    }
    return nullptr;
}

AbstractShape *shapeOfSlide(ISlideBase *slide, unsigned id)
{
    // 0 stands for no shape, so it is never looked up.
    return id && slide->getShapeTree() ? slide->getShapeTree()->find(id) : nullptr;
}

/// Of the slide, or of what it shows of its layout and master.
template <class Is>
static AbstractShape *shapeOfNumber(ISlideBase *slide, unsigned number, Is &&is)
{
    // The number tells the layer as well: mediumNumber() gives the id to look for at each level.
    // The search ends at the first page that hides the shapes of its master.
    for (int above = 0; slide; ++above) {
        AbstractShape *shape = shapeOfSlide(slide, mediumNumber(number, above));
        if (shape && is(shape))
            return shape;
        slide = slide->displayMasterShapes() ? slide->getFollowedSlide() : nullptr;
    }
    return nullptr;
}

AbstractShape *mediumOfSlide(ISlideBase *slide, unsigned number)
{
    return shapeOfNumber(slide, number, [](const AbstractShape *shape) { return shape->media() != nullptr; });
}

AbstractShape *movingPictureOfSlide(ISlideBase *slide, unsigned number)
{
    // Shapes that tell the time in seconds count as well, since they change while the slide stands
    // still.
    return shapeOfNumber(slide, number, [](const AbstractShape *shape) { return !drawing::movingPicture(shape).isNull() || timeToldBy(shape) == TimeTold::Seconds; });
}

/// The innermost member of a group that begins something; 0 when none does.
static unsigned beginnerAt(const AbstractShape *group, const std::function<QPointF(unsigned)> &point, const std::function<bool(unsigned)> &begins)
{
    // The point is asked for each shape by its id, since it may differ between them. Members
    // outside the outline of their group's place aren't reached, as a group that misses the point
    // is skipped whole.
    const auto &members = group->children();
    for (auto member = members.rbegin(); member != members.rend(); ++member) {
        const auto *shape = dynamic_cast<const AbstractShape *>(*member);
        if (!shape || shape->isHidden() || !clickedPlace(shape).containsPoint(point(shape->id()), Qt::WindingFill))
            continue;
        // What lies deeper wins: a button in a group that begins something itself is found before
        // the group.
        if (const unsigned inside = beginnerAt(shape, point, begins))
            return inside;
        if (begins(shape->id()))
            return shape->id();
    }
    return 0;
}

/// What shows the things below lets clicks through to them, unless it does something itself.
static bool takesClicks(const AbstractShape *shape, const std::function<QPointF(unsigned)> &point, const std::function<bool(unsigned)> &begins)
{
    if (shape->isHidden() || !clickedPlace(shape).containsPoint(point(shape->id()), Qt::WindingFill))
        return false;
    const auto &members = shape->children();
    // A group takes the click when it begins something, covers what is below or has a member that
    // takes it. An empty frame with none of these lets it through.
    return begins(shape->id()) || hidesWhatLiesBelow(shape) || std::any_of(members.begin(), members.end(), [&](AbstractModel *member) {
        const auto *inner = dynamic_cast<const AbstractShape *>(member);
        return inner && takesClicks(inner, point, begins);
    });
}

unsigned shapeAt(ISlide *slide, const std::function<QPointF(unsigned)> &point, const std::function<bool(unsigned)> &isShown, const std::function<bool(unsigned)> &begins,
    const SlideAction *above)
{
    Budget budget(MostForms);
    const Budget::Use measured(&budget);
    VynShapeTree *tree = slide->getShapeTree();
    // Without a tree the loop doesn't run, and the result is 0.
    for (int i = tree ? tree->childCount() - 1 : -1; i >= 0; --i) {
        AbstractShape *shape = tree->childAt(i);
        // The search has come down to the shape that the known action belongs to, so nothing above
        // it took the click. Actions of layouts and masters don't stop it, as their shapes aren't
        // among those of the slide.
        if (above && !above->pagesAbove && findShape({ shape }, above->shape ? above->shape : above->textOf))
            return 0;
        if (takesClicks(shape, point, begins) && isShown(shape->id())) {
            // Without a member that begins something the outer shape is the answer: it still keeps
            // the click from what lies below.
            const unsigned member = beginnerAt(shape, point, begins);
            return member ? member : shape->id();
        }
    }
    return 0;
}

std::vector<SlideAction> slideActions(ISlide *slide, SlideImgGenerator *generator)
{
    std::vector<SlideAction> found;
    const QRectF page(QPointF(), getSlideSizeF(slide->getPresentation()));
    ISlideBase *layer = slide;
    // pagesAbove is 0 for the slide, then grows by one with each layer, and the actions keep it.
    for (int pagesAbove = 0; layer; ++pagesAbove) {
        // Words lie over their shape.
        generator->withVisual(layer, page, [&](AbstractVisual *) {
            for (const SlideTextActions &words : slideTextActions(layer, generator->context()))
                addWords(layer, words, pagesAbove, found);
        });
        Budget budget(MostForms);
        const Budget::Use measured(&budget);
        VynShapeTree *tree = layer->getShapeTree();
        for (int i = tree ? tree->childCount() - 1 : -1; i >= 0; --i)
            addActions(tree->childAt(i), pagesAbove, found);
        layer = layer->displayMasterShapes() ? layer->getFollowedSlide() : nullptr;
    }
    return found;
}

ISlide *slideOfAction(ISlide *from, const QString &place)
{
    ISlides *slides = from->getPresentation()->slides();
    // Stays -1 when the slide isn't among those of its presentation.
    int current = -1;
    slides->indexOf(from, &current);
    const int index = slideOfLink(from->getPresentation(), current, place);
    // A place that leads to no slide gives null.
    return index >= 0 ? slides->item(index) : nullptr;
}
