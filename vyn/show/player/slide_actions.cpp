#include "vyn/show/player/slide_actions.h"

#include "core/base/strings.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/shape.h"
#include "vyn/animation/timing/time_line.h"
#include "vyn/automation/shapes/actions/action_settings.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/records/hyperlinks.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/view/images/slide_image_generator.h"
#include "vyn/view/panes/pane_lookups.h"

#include <QTransform>

using drawing::AbstractShape;

constexpr double TwipsPerPoint = 20;

static QPolygonF placeOfShape(const AbstractShape *shape)
{
    const QRectF points = pageRectOf(shape);
    const QRectF rect(points.topLeft() * TwipsPerPoint, points.size() * TwipsPerPoint);
    QTransform turned;
    turned.translate(rect.center().x(), rect.center().y());
    turned.rotate(rotationOf(shape));
    turned.translate(-rect.center().x(), -rect.center().y());
    return turned.map(QPolygonF(rect));
}

static KEzuSoundEffect soundOf(IKActionSettingImpl *record)
{
    KEzuSoundEffect sound;
    zbase::tv_stdptr<IKExObjAtom> medium;
    if (SUCCEEDED(record->GetSound(medium.put())) && medium && medium->data())
        sound = { KEzuSoundEffect::Plays, medium->text(MediaName), medium->data(), false, 1 };
    else if (record->GetStopSound())
        sound.kind = KEzuSoundEffect::StopsPrevious;
    return sound;
}

/// False when nothing happens.
static bool readAction(IKActionSettingImpl *record, SlideAction *action)
{
    action->kind = qMax(0, record->GetAction());
    action->sound = soundOf(record);
    if (action->kind == SlideAction::Nothing && action->sound.kind == KEzuSoundEffect::None)
        return false;
    zbase::tv_stdptr<IKHyperlink> link;
    if (SUCCEEDED(record->GetHyperlink(link.put())) && link) {
        action->address = toQString(link->GetAddress());
        action->slide = toQString(link->GetSubAddress());
        action->tip = toQString(link->GetScreenTip());
    }
    if (action->kind == SlideAction::RunProgram || action->kind == SlideAction::RunMacro)
        action->address = toQString(record->GetRun());
    action->show = toQString(record->GetSlideShowName());
    action->returns = record->GetShowAndReturn();
    return true;
}

static void addActions(AbstractShape *shape, int pagesAbove, std::vector<SlideAction> &found)
{
    if (shape->isHidden())
        return;
    const auto &children = shape->children();
    for (auto child = children.rbegin(); child != children.rend(); ++child) {
        if (auto *inner = dynamic_cast<AbstractShape *>(*child))
            addActions(inner, pagesAbove, found);
    }
    for (const auto event : { SlideAction::OnClick, SlideAction::OnHover }) {
        const ShapeAction action(shape, event);
        const auto record = action.record();
        if (!record)
            continue;
        SlideAction made { placeOfShape(shape) };
        made.event = event;
        made.shape = shape->id();
        made.pagesAbove = pagesAbove;
        if (readAction(record.get(), &made))
            found.push_back(made);
    }
}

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
    return id && slide->getShapeTree() ? findShape(slide->getShapeTree()->children(), id) : nullptr;
}

AbstractShape *mediumOfSlide(ISlideBase *slide, unsigned number)
{
    for (int above = 0; slide; ++above) {
        AbstractShape *shape = shapeOfSlide(slide, mediumNumber(number, above));
        if (shape && shape->media())
            return shape;
        slide = slide->displayMasterShapes() ? slide->getFollowedSlide() : nullptr;
    }
    return nullptr;
}

unsigned shapeAt(ISlide *slide, const QPointF &point)
{
    VynShapeTree *tree = slide->getShapeTree();
    for (int i = tree ? tree->childCount() - 1 : -1; i >= 0; --i) {
        AbstractShape *shape = tree->childAt(i);
        if (!shape->isHidden() && placeOfShape(shape).containsPoint(point, Qt::WindingFill))
            return shape->id();
    }
    return 0;
}

std::vector<SlideAction> slideActions(ISlide *slide, SlideImgGenerator *generator)
{
    std::vector<SlideAction> found;
    const QRectF page(QPointF(), getSlideSizeF(slide->getPresentation()));
    for (const SlideTextLink &link : generator->links(slide, page)) {
        for (const auto event : { SlideAction::OnClick, SlideAction::OnHover }) {
            zbase::tv_stdptr<IKActionSettingImpl> record;
            SlideAction made { link.rect };
            made.event = event;
            const bool isAction = SUCCEEDED(link.actions->GetItem(event, record.put())) && record && readAction(record.get(), &made);
            // Words that lead to a slide are links, however they say it.
            if (event == SlideAction::OnClick && made.kind <= SlideAction::LastSlide && !(link.address + link.place).isEmpty()) {
                made.kind = SlideAction::OpenLink;
                made.address = link.address;
                made.slide = link.place;
                found.push_back(made);
            } else if (isAction) {
                found.push_back(made);
            }
        }
    }
    ISlideBase *layer = slide;
    for (int pagesAbove = 0; layer; ++pagesAbove) {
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
    int current = -1, count = 0;
    slides->indexOf(from, &current);
    slides->getCount(&count);
    // Slides keep their ids when they move; their numbers may be out of date.
    zbase::tv_stdptr<ISlide> slide;
    bool isNumber = false;
    const int id = place.section(QLatin1Char(','), 0, 0).toInt(&isNumber);
    if (isNumber && id > 0 && SUCCEEDED(slides->getById(id, slide.put())) && slide)
        return slide.get();
    const int index = slideOfLink(place, current, count);
    return index >= 0 ? slides->item(index) : nullptr;
}
