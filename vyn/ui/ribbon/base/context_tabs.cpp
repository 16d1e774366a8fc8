/*
 * Decides for each contextual tab whether it is on the ribbon and whether it comes to the front.
 * One family goes by the kind of the active view, the tool tabs mostly by the selected shapes, and
 * the student tab by a property or a setting. The answers come from isCoreVisible(), which in many
 * classes also changes state: it prepares or requests the raising of the tab. It is therefore not
 * a mere query, and an added call or an early return can alter which tab is in front.
 */
#include "vyn/ui/ribbon/base/context_tabs.h"

#include "core/app/command/command_factory.h"
#include "core/app/window/main_window.h"
#include "core/drawing/picture_colors.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_face.h"
#include "core/drawing/shape_range.h"
#include "core/layer/input.h"
#include "core/layer/view.h"
#include "core/runtime/settings.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/commands/diagrams/diagrams.h"
#include "vyn/commands/dispatch/active_window.h"
#include "vyn/commands/maths/equations.h"
#include "vyn/commands/media/playback.h"
#include "vyn/commands/tables/table_drawing.h"
#include "vyn/model/slides/slide_base.h"

using drawing::AbstractShape;

namespace {

/// -1 without a view.
int viewKind(QObject *host)
{
    IKView *view = KxContextCategory::_getCoreView(host);
    return view ? view->GetKind() : -1;
}

QList<AbstractShape *> shapesOf(QObject *host)
{
    // The range arrives with a reference that this function must give back. That happens only
    // after the shapes have been gathered, and on failure there is nothing to release.
    IKShapeRange *range = nullptr;
    if (!KxContextCategory::_getShapeRange(host, &range))
        return {};
    QList<AbstractShape *> shapes;
    _gatherShapes(range, GatherAsSelected, shapes);
    range->Release();
    return shapes;
}

/// Whoever inserts an object goes on with its tools.
bool followInserted(KxContextCategory *tab, bool isVisible)
{
    // Null goes to raiseFor() while the tab is hidden, so a new object raises only a tab that
    // applies to it. The visibility is handed back unchanged, which lets callers return this call
    // directly.
    const AbstractShape *object = newSelectedObject();
    tab->raiseFor(isVisible ? object : nullptr);
    return isVisible;
}

const KCommandRegistration<KxVynHandoutMasterContext, KxMainWindow> handoutMaster(u"KxVynHandoutMasterContext");
const KCommandRegistration<KxVynNotesMasterContext, KxMainWindow> notesMaster(u"KxVynNotesMasterContext");
const KCommandRegistration<KxVynDesignContext, KxMainWindow> design(u"KxVynDesignContext");
const KCommandRegistration<KxVynAnimationContext, KxMainWindow> animation(u"KxVynAnimationContext");
const KCommandRegistration<KxVynTransitionsContext, KxMainWindow> transitions(u"KxVynTransitionsContext");
const KCommandRegistration<KxVynSlideShowContext, KxMainWindow> slideShow(u"KxVynSlideShowContext");
const KCommandRegistration<KxVynSlideMasterContext, KxMainWindow> slideMaster(u"KxVynSlideMasterContext");
const KCommandRegistration<KxVynTableToolContext, KxMainWindow> table(u"KxVynTableToolContext");
const KCommandRegistration<KxVynChartToolContext, KxMainWindow> chart(u"KxVynChartToolContext");
const KCommandRegistration<KxVynDiagramToolContext, KxMainWindow> diagram(u"KxVynDiagramToolContext");
const KCommandRegistration<KxVynMediaToolContext, KxMainWindow> media(u"KxVynMediaToolContext");
const KCommandRegistration<KxVynPictureToolContext, KxMainWindow> picture(u"KxVynPictureToolContext");
const KCommandRegistration<KxVynEquationToolContext, KxMainWindow> equation(u"KxVynEquationToolContext");
const KCommandRegistration<KxVynTextToolContext, KxMainWindow> text(u"KxVynTextToolContext");
const KCommandRegistration<KxVynShapeToolContext, KxMainWindow> shape(u"KxVynShapeToolContext");
const KCommandRegistration<KxVynStudentToolContext, KxMainWindow> student(u"KxVynStudentToolContext");

}

// The value of without does two jobs: it is the answer when there is no view, and it turns the
// list of kinds from "shown in" into "hidden in".
KxVynViewContext::KxVynViewContext(QObject *host, QObject *parent, const QString &name, bool without, std::initializer_list<int> kinds)
    : KxContextCategory(host, parent)
    , m_without(without)
    , m_kinds(kinds)
{
    setContextName(name);
}

// With kinds 5, 8, 9, 10 and without set, kind 8 gives true != true, so the tab is hidden, while
// no view (-1) gives false != true, so it is shown. With kind 8 alone and without unset, the tab
// is shown in kind 8 only.
bool KxVynViewContext::isCoreVisible()
{
    // Tabs that are there without a view are hidden in some, the others belong to one.
    const bool isVisible = m_kinds.contains(viewKind(host())) != m_without;
    if (!isVisible && !m_without)
        setVisibleRaise(true); // people enter that view for what the tab has
    return isVisible;
}

KxVynSlideMasterContext::KxVynSlideMasterContext(QObject *host, QObject *parent)
    : KxContextCategory(host, parent)
{
    setContextName(QStringLiteral("Slide"));
}

bool KxVynSlideMasterContext::isCoreVisible()
{
    const int kind = viewKind(host());
    // Outside the two master views the tab is hidden, but the wish to raise it is renewed each
    // time, so that it is in place when such a view is entered.
    if (kind != MasterView && kind != MasterThumbnailsView) {
        setVisibleRaise(true);
        return false;
    }
    zbase::tv_stdptr<IKVynView> view;
    zbase::tv_stdptr<IUnknown> shown;
    zbase::tv_stdptr<ISlideBase> slide;
    // The kind was a master view, so there is a view to ask. The pointer stays null if it does not
    // offer the interface.
    _getCoreView(host())->QueryInterface(iidOf<IKVynView>(), view.putVoid());
    // Each step runs only if the one before it succeeded. The last one makes sure that what is
    // shown really is a slide base.
    return view && SUCCEEDED(view->GetShownSlide(shown.put())) && shown && SUCCEEDED(shown->QueryInterface(iidOf<ISlideBase>(), slide.putVoid()));
}

KxVynTableToolContext::KxVynTableToolContext(QObject *host, QObject *parent)
    : KxContextCategory(host, parent)
{
    setContextName(QStringLiteral("Table"));
}

bool KxVynTableToolContext::isCoreVisible()
{
    const QList<AbstractShape *> shapes = shapesOf(host());
    // True for an empty selection too, which is why the next line tests for that separately.
    const bool areTables = std::all_of(shapes.begin(), shapes.end(), [](const AbstractShape *shape) { return shape->hasTable(); });
    // While a table is being drawn no table need be selected, so the drawing mode alone suffices.
    return followInserted(this, (!shapes.isEmpty() && areTables) || tables::isDrawing());
}

KxVynChartToolContext::KxVynChartToolContext(QObject *host, QObject *parent)
    : KxContextCategory(host, parent)
{
    setContextName(QStringLiteral("Chart"));
}

bool KxVynChartToolContext::isCoreVisible()
{
    const QList<AbstractShape *> shapes = shapesOf(host());
    // The size is tested first because first() must not be called on an empty list. Two selected
    // charts hide the tab.
    return followInserted(this, shapes.size() == 1 && shapes.first()->hasChart());
}

KxVynDiagramToolContext::KxVynDiagramToolContext(QObject *host, QObject *parent)
    : KxContextCategory(host, parent)
{
    setContextName(QStringLiteral("Diagram"));
}

bool KxVynDiagramToolContext::isCoreVisible()
{
    return followInserted(this, diagrams::active());
}

KxVynMediaToolContext::KxVynMediaToolContext(QObject *host, QObject *parent)
    : KxContextCategory(host, parent)
{
    setContextName(QStringLiteral("Media"));
}

bool KxVynMediaToolContext::isCoreVisible()
{
    return followInserted(this, media::single() || !media::selected().isEmpty());
}

KxVynPictureToolContext::KxVynPictureToolContext(QObject *host, QObject *parent)
    : KxContextCategory(host, parent)
{
    setContextName(QStringLiteral("Picture"));
}

bool KxVynPictureToolContext::isCoreVisible()
{
    const QList<AbstractShape *> shapes = shapesOf(host());
    // Being a picture is not enough: it must have picture content, and media that also count as
    // pictures are left out here.
    const bool arePictures = std::all_of(shapes.begin(), shapes.end(), [](const AbstractShape *shape) { return shape->isPicture() && drawing::hasPicture(shape) && !shape->hasMedia(); });
    return followInserted(this, viewKind(host()) != NotesView && !shapes.isEmpty() && arePictures);
}

KxVynEquationToolContext::KxVynEquationToolContext(QObject *host, QObject *parent)
    : KxContextCategory(host, parent)
{
    setContextName(QStringLiteral("Equation"));
}

bool KxVynEquationToolContext::isCoreVisible()
{
    const bool isVisible = equations::isEditing();
    // There is no inserted shape to pass, so the tab itself serves as the object, and null follows
    // once editing ends.
    raiseFor(isVisible ? this : nullptr); // whoever enters an equation wants its signs at hand
    return isVisible;
}

bool KxVynTextToolContext::isCoreVisible()
{
    // In the notes view the base class is not even asked.
    return viewKind(host()) != NotesView && KxTextToolContext::isCoreVisible();
}

bool KxVynShapeToolContext::isCoreVisible()
{
    const QList<AbstractShape *> shapes = shapesOf(host());
    // One fitting shape is enough, unlike in the table and picture tabs. A rectangle selected with
    // a picture shows this tab and hides the picture tab; an empty selection shows neither.
    return viewKind(host()) != NotesView && std::any_of(shapes.begin(), shapes.end(), [](const AbstractShape *shape) { return !shape->hasMedia() && !shape->hasChart() && !shape->isPicture(); });
}

KxVynStudentToolContext::KxVynStudentToolContext(QObject *host, QObject *parent)
    : KxContextCategory(host, parent)
    , m_on(KxSettings().value(QStringLiteral("Application Settings/StudentToolsOn")).toBool())
{
    setContextName(QStringLiteral("Student"));
}

bool KxVynStudentToolContext::isCoreVisible()
{
    // An unset property gives an invalid variant, which differs from one set to false: false hides
    // the tab even if the setting was on.
    const QVariant wanted = property("needShow");
    return wanted.isValid() ? wanted.toBool() : m_on;
}
