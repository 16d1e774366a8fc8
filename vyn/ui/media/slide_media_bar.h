#pragma once
#include "core/layer/object.h"
#include "vyn/ui/media/media_controls.h"

#include <QPointer>

class KMediaGraphs;
class KxVynView;
namespace drawing {
class AbstractShape;
}

/// Where the slide pane shows the shape; null for panes without slides.
QRect placeInView(const KxVynView *view, const drawing::AbstractShape *shape);

/// Lies below the selected video or sound in the slide pane, and plays it where it lies. While nothing is selected, that
/// under the pointer has it.
class KxVynMediaBarWidget : public MediaControls {
    Q_OBJECT
public:
    explicit KxVynMediaBarWidget(KxVynView *view);
    ~KxVynMediaBarWidget() override;

protected:
    bool event(QEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    /// Once for each time that something may have changed.
    void follow();
    drawing::AbstractShape *wantedShape() const;
    QRect placeBeside(const QRect &medium) const;
    QRect placeOf(const drawing::AbstractShape *shape) const { return placeInView(m_view, shape); }
    void tellAbout(const drawing::AbstractShape *shape);

    KxVynView *const m_view;
    QToolButton *const m_about, *const m_cover, *const m_trim;
    ObjectRef<drawing::AbstractShape> m_shape;
    QPointer<KMediaGraphs> m_graphs; ///< of the presentation whose medium it is
    QTimer m_pointer {}; ///< has moved
};
