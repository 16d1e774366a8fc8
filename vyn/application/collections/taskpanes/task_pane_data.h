#pragma once
#include "core/chart/chart_scene.h"

#include <QList>

class KVMainWindow;
struct IKTaskPanes;

/// Keeps the pane beside the document about what is selected.
class TaskPaneData {
public:
    TaskPaneData(KVMainWindow *window, IKTaskPanes *panes)
        : m_window(window)
        , m_panes(panes)
    {
    }
    /// In quiet moments. Without a change nothing happens: people may be typing into the pane.
    void refresh();

private:
    /// What the pane was told about, to be compared only.
    struct Subject {
        const void *pane = nullptr, *document = nullptr, *slide = nullptr;
        int changes = 0, unit = 0; ///< that lengths are shown in
        QList<const void *> shapes;
        chart::PartRef element; ///< of a chart that is the only shape
        bool operator==(const Subject &other) const;
    };
    KVMainWindow *m_window;
    IKTaskPanes *m_panes;
    Subject m_subject;
};
