/*
 * Tells the active task pane about the selected shapes, but only when something has changed since
 * it was last told. Each call gathers a Subject and compares it with the stored one. A hidden pane
 * or an inactive window ends the call before that, so the stored Subject stays and the change is
 * noticed later.
 */
#include "vyn/application/collections/taskpanes/task_pane_data.h"

#include "core/app/taskpane/core_task_panes.h"
#include "core/chart/chart_layer.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_range.h"
#include "core/edit/selected_formats.h"
#include "core/runtime/locale.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/main_window.h"
#include "vyn/model/document/document_selection.h"

bool TaskPaneData::Subject::operator==(const Subject &other) const
{
    return pane == other.pane && document == other.document && slide == other.slide && changes == other.changes && unit == other.unit
        && shapes == other.shapes && element == other.element;
}

void TaskPaneData::refresh()
{
    IKTaskPane *pane = m_panes->GetActivePane();
    IKApplication *application = m_window->GetApplication();
    if (!pane || !pane->GetVisible() || application->activeMainWindow() != m_window)
        return;
    Subject subject;
    subject.pane = pane;
    subject.unit = zrt::locale::measurementUnit();
    zbase::tv_stdptr<IKShapeRange> shapes;
    if (KVDocumentWindow *window = m_window->activeDocumentWindow()) {
        const auto *document = dynamic_cast<KVPresentation *>(window->GetPresentation());
        subject.document = document;
        // The same shapes may have got other properties; the count makes the Subjects differ then.
        subject.changes = document ? document->changeCount() : 0;
        subject.slide = window->documentSelection()->getSingleDisplayedSlide();
        shapes = selectedShapes(application->activeView());
        QList<drawing::AbstractShape *> selected;
        if (shapes)
            _gatherShapes(shapes.get(), GatherAsSelected, selected);
        for (const drawing::AbstractShape *shape : qAsConst(selected))
            subject.shapes.append(shape);
        // Another part of a chart can be selected while the selected shape stays the same.
        if (const chart::KCTChartLayer *chart = selected.size() == 1 ? chart::chartOf(selected.first()) : nullptr)
            subject.element = chart->selectedElement();
    }
    if (subject == m_subject)
        return;
    // Stored before the pane is told, so a call from within SetObjParam would find nothing new.
    // Without a document window the pane gets null.
    m_subject = subject;
    pane->SetObjParam(shapes.get());
}
