// What people hear of slides: in panes of document windows, and while they are shown.
#include "core/app/speech/speech.h"
#include "core/app/view/view.h"
#include "core/chart/chart_layer.h"
#include "core/chart/chart_view.h"
#include "core/chart/chart_words.h"
#include "core/drawing/shape_selection.h"
#include "core/layer/layer_control.h"
#include "core/layer/share_info.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_control.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/panes.h"
#include "vyn/api/interfaces/player.h"
#include "vyn/application/windows/panes/ime_composition.h"
#include "vyn/model/records/comments.h"
#include "vyn/model/records/sections.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/tables/interaction/table_control.h"
#include "vyn/ui/media/slide_media_bar.h"
#include "vyn/ui/views/document_view.h"
#include "vyn/ui/views/spoken_shape.h"
#include "vyn/ui/views/spoken_text.h"
#include "vyn/view/panes/drawing_tool.h"
#include "vyn/view/panes/pane.h"

#include <QCoreApplication>

using drawing::AbstractShape;

namespace {

QString tr(const char *source)
{
    return QCoreApplication::translate("SpokenView", source);
}

// Line breaks and runs of spaces in a title shrink to single spaces. The result is "Slide 3,
// Results", or the number alone if there is no slide or no title.
QString withTitle(const QString &number, ISlideBase *slide)
{
    const QString title = slide ? getSlideTitleText(slide).simplified() : QString();
    return title.isEmpty() ? number : number + QLatin1String(", ") + title;
}

// No core view and no such service both give a null pointer, so callers need a single test.
template <class I> zbase::tv_stdptr<I> serviceOf(IKView *core)
{
    zbase::tv_stdptr<I> service;
    if (core)
        core->QueryService(iidOf<I>(), service.putVoid());
    return service;
}

template <class I> zbase::tv_stdptr<I> serviceOf(const KxView *view)
{
    return serviceOf<I>(view->coreView());
}

/// Thumbnails: slides, and the headers of their sections.
class SpokenSlides final : public Speaking {
public:
    explicit SpokenSlides(const KxView *view)
        : m_view(view)
    {
    }
    QString name() const override { return tr("Slides"); }
    int partCount() const override
    {
        const KDrawingTool *slides = this->slides();
        ISections *sections = slides ? slides->sections() : nullptr;
        // Slides come first, then the section headers. Five slides and two sections make seven
        // parts: 0 to 4 are slides, 5 and 6 are headers. part and currentPart count the same way
        // and must change together with this.
        return slides ? slides->slideCount() + (sections ? sections->getCount() : 0) : 0;
    }
    SpokenPart part(int index) const override
    {
        const KDrawingTool *slides = this->slides();
        SpokenPart part;
        const int count = slides ? slides->slideCount() : 0;
        // Without a pane the count is 0, so an index from 0 up goes to section, which copes with
        // missing sections. Below this line slides is therefore not null.
        if (index >= count)
            return section(index - count);
        ISlideBase *slide = slides->slideAt(index);
        std::vector<int> selected = slides->selectedIndexes();
        // Sorted so that the numbers are spoken in the order of the slides.
        std::sort(selected.begin(), selected.end());
        const WCHAR *name = nullptr;
        // Masters and layouts are told by name. If the name can't be had, the numbered form for
        // slides serves instead.
        if (slide && slide->isMasterKind() && SUCCEEDED(slide->getName(&name)) && name)
            part.name = (slide->canFollowMasterBackground() ? tr("Layout %1") : tr("Master %1")).arg(QString::fromUtf16(name));
        else
            part.name = withTitle(tr("Slide %1").arg(index + slides->firstSlideNumber()), slide);
        part.isSelected = std::find(selected.begin(), selected.end(), index) != selected.end();
        QStringList details = marks(dynamic_cast<ISlide *>(slide));
        // The whole selection is told with each selected slide, but not when it is the only one:
        // "2 of 5 slides selected: 2, 4". The numbers start at firstSlideNumber, as in the names
        // of the parts.
        if (part.isSelected && selected.size() > 1) {
            QStringList numbers;
            for (const int each : selected)
                numbers.append(QString::number(each + slides->firstSlideNumber()));
            details.append(tr("%1 of %2 slides selected").arg(selected.size()).arg(count) + QLatin1String(": ") + numbers.join(QLatin1String(", ")));
        }
        part.detail = details.join(QLatin1String(". "));
        QRectF twips;
        const auto places = serviceOf<IRenderInfo>(m_view);
        // The rectangle comes in logical units and is converted for the device. If there is none,
        // place keeps its default.
        if (places && SUCCEEDED(places->GetItemRect(index, &twips)))
            m_view->logicRectToDeviceRect(twips, &part.place);
        return part;
    }
    int currentPart() const override
    {
        const KDrawingTool *slides = this->slides();
        const auto state = sectionStates();
        // The current section index counts from 1, and 0 means that no header is current. With
        // five slides, header 2 is part 5 + 2 - 1 = 6, which is the second header in the order of
        // partCount.
        const int header = slides && slides->sections() && state ? state->GetCurrentSectionIndex() : 0;
        return !slides ? -1 : header ? slides->slideCount() + header - 1 : slides->shownIndex();
    }

private:
    /// Painted beside the slide.
    static QStringList marks(ISlide *slide)
    {
        // What is no ISlide arrives here as null from the cast in part and gets no marks.
        QStringList marks;
        if (slide && slide->isHidden())
            marks.append(tr("Hidden"));
        if (slide && hasSlideEffects(slide))
            marks.append(tr("Animation"));
        if (slide && slide->hasSound())
            marks.append(tr("Sound"));
        return marks;
    }
    const KDrawingTool *slides() const
    {
        const auto pane = serviceOf<IPaneCore>(m_view);
        return pane ? pane->GetSlides() : nullptr;
    }
    zbase::tv_stdptr<IKSectionsStateInfo> sectionStates() const
    {
        // Whether sections are open is a matter of the window, not of the view, so the window is
        // asked.
        return zbase::queryInterface<IKSectionsStateInfo>(m_view->coreView() ? m_view->coreView()->GetWindow() : nullptr);
    }
    SpokenPart section(int index) const
    {
        ISections *sections = slides() ? slides()->sections() : nullptr;
        ISection *section = sections ? sections->getSection(index) : nullptr;
        SpokenPart part;
        // getSection counts from 0 but IsSectionExpanded from 1, hence the added one.
        if (const auto state = sectionStates(); section && state)
            part.isOpen = state->IsSectionExpanded(index + 1);
        if (section)
            part.name = tr("Section %1, %2 slides").arg(QString::fromUtf16(section->getName())).arg(section->getSlideCount());
        return part;
    }

    const KxView *const m_view;
};

/// A pane in which people write.
class SpokenTextPane : public Speaking {
public:
    SpokenTextPane(const KxView *view, const QString &name)
        : m_view(view)
        , m_name(name)
    {
    }
    QString name() const override { return m_name; }
    QAccessible::Role role() const override { return QAccessible::Pane; }
    // There are no parts to walk through: the pane speaks through editedText and the functions
    // after it. SpokenPage overrides the three functions about parts and inherits those about
    // text.
    int partCount() const override { return 0; }
    SpokenPart part(int) const override { return {}; }
    int currentPart() const override { return -1; }
    WrittenText editedText() const override { return spokenText(text()); }
    void lineAt(int position, int *start, int *end) const override { spokenLine(text(), position, start, end); }
    QString formatsAt(int position, int *start, int *end) const override { return spokenFormats(text(), position, start, end); }
    void select(int anchor, int caret) override { selectSpoken(text(), anchor, caret); }

protected:
    AbstractLayerControl *control() const { return m_view->coreView() ? m_view->coreView()->GetDocumentControl() : nullptr; }
    // Looked up on each call, because the edited text changes while this object lives. Null means
    // that no text is being edited, which the functions of spoken_text.h accept. The leading :: is
    // needed, since the member editedText hides the free function of that name.
    drawing::TextFrameControl *text() const { return control() ? ::editedText(control()) : nullptr; }

    const KxView *const m_view;

private:
    const QString m_name;
};

/// The number tells people that a new slide was made, or another one chosen.
class SpokenNotes final : public SpokenTextPane {
public:
    explicit SpokenNotes(const KxView *view)
        : SpokenTextPane(view, {})
    {
    }
    QString name() const override
    {
        // The name is worked out whenever it is asked for, so it follows the slide that is shown.
        // Without a slide it is plain "Notes".
        zbase::tv_stdptr<IUnknown> shown;
        const auto view = zbase::queryInterface<IKVynView>(m_view->coreView());
        const auto slide = view && SUCCEEDED(view->GetShownSlide(shown.put())) ? shown.query<ISlideBase>() : nullptr;
        int index = 0;
        return slide && SUCCEEDED(slide->getIndex(&index)) ? tr("Notes of slide %1").arg(index + 1) : tr("Notes");
    }
};

/// A slide, master or notes page: first itself, then its shapes. What is selected and none of these comes last: several
/// shapes, one in a group, cells, a part of a chart.
class SpokenPage final : public SpokenTextPane {
public:
    explicit SpokenPage(const KxView *view)
        : SpokenTextPane(view, {})
    {
    }
    // Two more than the shapes: the page itself at 0 and the selection at the end. Three shapes
    // make five parts, with the shapes at 1 to 3 and the selection at 4.
    int partCount() const override { return shapeCount() + 2; }
    SpokenPart part(int index) const override
    {
        const int count = shapeCount();
        SpokenPart part;
        part.role = QAccessible::Pane;
        if (index == 0) {
            part.name = pageInWords();
            // A tool waiting to draw comes before the count of objects, as Enter then has another
            // meaning. Comments are left out too while it waits.
            part.detail = isDrawing() ? tr("Enter draws the shape") : !count ? tr("Nothing on it") : tr("%1 objects, Tab selects them").arg(count);
            if (const int comments = isDrawing() ? 0 : commentCount())
                part.detail += QLatin1String(". ") + tr("Comments: %1").arg(comments);
            part.place = m_view->rect();
        } else if (index <= count) {
            // Part 0 is the page, so part 1 is child 0 of the shape tree.
            part = shape(shapes()->childAt(index - 1));
        } else {
            // Reached for the last part, which stays in the list with an empty name when nothing
            // is selected.
            part.name = selectionInWords();
        }
        part.isSelected = index == currentPart();
        // Position, size and rotation are told for the selected shape alone, and not when the
        // selection is the last part, since that has no single child of the page to measure.
        if (part.isSelected && index > 0 && index <= count)
            part.measures = measuresInWords(shapes()->childAt(index - 1));
        return part;
    }
    int currentPart() const override
    {
        // selection returns null or something with at least one shape, so the first shape can be
        // used below without a test.
        const drawing::ShapeTreeSelection *selected = selection();
        if (!selected)
            return 0;
        const AbstractShape *first = selected->getSelectedShape(0);
        // A shape is its own part if it is selected alone, lies directly on the page and has no
        // cells or chart element selected within it. Of three shapes, the second one (index 1)
        // gives part 2. Two selected shapes, a shape in a group or a selected cell give 3 + 1 = 4,
        // the last part.
        const bool isPart = selected->getSelectedShapeCount() == 1 && first->getParent() == shapes() && innerInWords().isEmpty();
        return (isPart ? first->getIndex() : shapeCount()) + 1;
    }

private:
    zbase::tv_stdptr<ISlideBase> page() const
    {
        zbase::tv_stdptr<IUnknown> shown;
        const auto view = zbase::queryInterface<IKVynView>(m_view->coreView());
        if (!view || FAILED(view->GetShownSlide(shown.put())))
            return {};
        // The view reports the slide even when it shows notes pages, so the notes page is fetched
        // from the slide. If there is none, or for another kind of view, what is shown is used as
        // it is.
        const auto slide = shown.query<ISlide>();
        INotesPage *notes = slide && view->GetKind() == NotesPageView ? slide->getNotesPage() : nullptr;
        return notes ? zbase::tv_stdptr<ISlideBase>(notes) : shown.query<ISlideBase>();
    }
    const VynShapeTree *shapes() const
    {
        const auto page = this->page();
        return page ? page->getShapeTree() : nullptr;
    }
    int shapeCount() const
    {
        const VynShapeTree *all = shapes();
        return all ? all->childCount() : 0;
    }
    /// Of the innermost drawing in which something is; null for nothing.
    const drawing::ShapeTreeSelection *selection() const
    {
        const drawing::ShapeTreeSelection *found = nullptr;
        // The walk goes from the outer control inwards and each find replaces the one before. An
        // inner control without selected shapes leaves the outer selection standing.
        for (AbstractLayerControl *each = control(); each; each = each->getActiveSubLayerCtrl()) {
            const auto *selection = dynamic_cast<drawing::ShapeTreeSelection *>(each->getSelectionNoCreate());
            if (selection && selection->getSelectedShapeCount())
                found = selection;
        }
        return found;
    }
    int commentCount() const
    {
        // A page that offers no ISlide counts as having no comments.
        const auto slide = page().query<ISlide>();
        zbase::tv_stdptr<IComments> comments;
        return slide && SUCCEEDED(slide->getComments(comments.put())) && comments ? comments->Count() : 0;
    }
    /// A new shape was chosen, and waits for its place.
    bool isDrawing() const
    {
        const GlobalFilterMgr *tools = control() ? control()->getGlobalFilterMgr() : nullptr;
        return tools && dynamic_cast<ShapeCreateShareInfo *>(tools->activeShareInfo(ShareDrawingTools));
    }
    QString pageInWords() const
    {
        const auto page = this->page();
        int index = 0;
        // Without a page, or an index for it, there is nothing to number, and "No slides" is
        // spoken.
        if (!page || FAILED(page->getIndex(&index)))
            return tr("No slides");
        const WCHAR *name = nullptr;
        if (page->isMasterKind())
            return SUCCEEDED(page->getName(&name)) && name ? QString::fromUtf16(name) : tr("Master");
        return withTitle((m_view->coreView()->GetKind() == NotesPageView ? tr("Notes page %1") : tr("Slide %1")).arg(index + 1), page.get());
    }
    SpokenPart shape(AbstractShape *shape) const
    {
        SpokenPart part;
        part.role = QAccessible::Pane;
        // What is written in it is told letter by letter.
        const drawing::TextFrameControl *written = text();
        // While people write in this shape its name is enough, as editedText gives the content.
        // Otherwise the whole description is told, and the numbers of a chart go into the detail.
        part.name = written && written->textFrame()->hostShape() == shape ? shape->getName() : shapeInWords(shape, &part.detail);
        // placeInView needs a KxVynView; in another kind of view the part has no place of its own.
        if (const auto *pane = qobject_cast<const KxVynView *>(m_view))
            part.place = placeInView(pane, shape);
        return part;
    }
    /// Cells, or a part of a chart.
    QString innerInWords() const
    {
        // While text is edited, neither a table nor a chart is looked for: spokenText already
        // names the cell or chart part the text stands in. Otherwise selected cells come before a
        // chart element, and an empty result means that the selection is one of whole shapes or
        // nothing.
        objtable::VynObjTableControl *table = text() ? nullptr : objtable::activeTable(control());
        if (table && !table->selectedCells().isEmpty())
            return cellsInWords(table->selectedCells());
        chart::KCTChartLayerControl *chart = text() ? nullptr : chart::activeChart(control());
        return chart && chart->selectedElement().part != chart::Part::None ? chart::partInWords(*chart->chart(), chart->selectedElement()) : QString();
    }
    QString selectionInWords() const
    {
        const drawing::ShapeTreeSelection *selected = selection();
        const QString inner = innerInWords();
        // Cells or a chart element are more exact than the shape around them, so they win. With no
        // selection either, the empty string is returned.
        if (!inner.isEmpty() || !selected)
            return inner;
        const int count = selected->getSelectedShapeCount();
        // A single shape is described in full. Several are told by count and name, as in "2
        // objects selected: Title 1, Picture 3".
        if (count == 1)
            return shape(selected->getSelectedShape(0)).name;
        QStringList names;
        for (int i = 0; i < count; ++i)
            names.append(selected->getSelectedShape(i)->getName());
        return tr("%1 objects selected: %2").arg(count).arg(names.join(QLatin1String(", ")));
    }
};

/// A running show: the slide that is shown, or its notes.
class SpokenShow final : public Speaking {
public:
    enum What { Slide, Notes };
    SpokenShow(const KxView *view, What what)
        : m_view(view)
        , m_what(what)
    {
    }
    QString name() const override { return m_what == Notes ? tr("Notes") : tr("Slide Show"); }
    QAccessible::Role role() const override { return QAccessible::Pane; }
    // The one part is always the current one, so a change of slide shows as a change of its name.
    int partCount() const override { return 1; }
    SpokenPart part(int) const override
    {
        SpokenPart part;
        part.role = QAccessible::Pane;
        part.place = m_view->rect();
        part.isSelected = true;
        part.name = slide();
        // next brings its own line break, so no blank line is left behind when there is no next
        // slide.
        if (m_what == Notes)
            part.name += QLatin1Char('\n') + notes() + next(); // the slide changes while people read here
        return part;
    }
    int currentPart() const override { return 0; }

private:
    zbase::tv_stdptr<IKShowProgress> progress() const
    {
        // The notes pane doesn't run the show itself. For it, progress is taken from the show pane
        // of the same window, if there is such a window.
        IKView *core = m_view->coreView();
        if (auto *window = m_what == Notes && core ? dynamic_cast<IKVynWindow *>(core->GetWindow()) : nullptr)
            core = window->GetPaneByKind(PresenterShowView); // beside the notes
        // The show may be offered as a service or by the view itself, so both ways are tried in
        // this order.
        const auto show = serviceOf<IKShowProgress>(core);
        return show ? show : zbase::queryInterface<IKShowProgress>(core);
    }
    QString next() const
    {
        const auto show = progress();
        zbase::tv_stdptr<IKShowSlides> slides;
        zbase::tv_stdptr<ISlide> next;
        // On the last slide there may be nothing at the next index; the failed call then gives an
        // empty string.
        if (!show || FAILED(show->GetShowSlides(slides.put())) || FAILED(slides->GetSlide(show->GetNextIndex(), next.put())))
            return {};
        // This text is looked up in another translation context than the one tr uses here, so the
        // context must be kept with it. The index counts from 0, hence the added one.
        return QLatin1Char('\n') + withTitle(QCoreApplication::translate("KxVynVpPodium", "Next Slide: %1").arg(show->GetNextIndex() + 1), next.get());
    }
    QString slide() const
    {
        const auto show = progress();
        zbase::tv_stdptr<IKShowSlides> slides;
        zbase::tv_stdptr<ISlide> shown;
        // No show at all gives an empty name, whereas a running show with no slide at its index is
        // taken to be at its end.
        if (!show || FAILED(show->GetShowSlides(slides.put())))
            return {};
        const int index = show->GetIndex();
        if (FAILED(slides->GetSlide(index, shown.put())))
            return tr("End of slide show");
        return withTitle(tr("Slide %1 of %2").arg(index + 1).arg(slides->GetCount()), shown.get());
    }
    QString notes() const
    {
        // The notes belong to the slide of this view, while slide and next follow progress. If the
        // slide, its notes page or the body placeholder is lacking, or the body is blank, "No
        // notes" is spoken.
        zbase::tv_stdptr<IUnknown> shown;
        const auto view = zbase::queryInterface<IKVynView>(m_view->coreView());
        const auto slide = view && SUCCEEDED(view->GetShownSlide(shown.put())) ? shown.query<ISlide>() : nullptr;
        INotesPage *page = slide ? slide->getNotesPage() : nullptr;
        AbstractShape *body = page ? GetPlaceholderShape(page, PlaceholderBody) : nullptr;
        const QString text = body ? seenWords(body).replace(QChar(TxParagraphMark), QLatin1Char('\n')).trimmed() : QString();
        return text.isEmpty() ? tr("No notes") : text;
    }

    const KxView *const m_view;
    const What m_what;
};

// The cast is unchecked and relies on the registration below, which names KxView as the class of
// widget.
std::unique_ptr<Speaking> speakingOf(QWidget *widget)
{
    const auto *view = static_cast<KxView *>(widget);
    // A view without a core view is treated as a slide view and so ends in the default case,
    // SpokenPage, whose lookups allow for a null core view.
    switch (view->coreView() ? view->coreView()->GetKind() : SlideView) {
    case ThumbnailsView:
    case SorterView:
    case MasterThumbnailsView:
    case PresenterThumbnailsView:
    case PresenterOutlineView: return std::make_unique<SpokenSlides>(view);
    case NotesView: return std::make_unique<SpokenNotes>(view);
    case OutlineView: return std::make_unique<SpokenTextPane>(view, tr("Outline"));
    case PresenterShowView:
    case ReadingView: return std::make_unique<SpokenShow>(view, SpokenShow::Slide);
    case PresenterNotesView: return std::make_unique<SpokenShow>(view, SpokenShow::Notes);
    default: return std::make_unique<SpokenPage>(view);
    }
}

// The constant exists for its initialiser, which registers speakingOf during static initialisation
// without a call from elsewhere.
const bool speaks = speech::add(KxView::staticMetaObject, speakingOf);

}
