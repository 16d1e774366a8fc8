#pragma once
#include "core/layer/object.h"
#include "vyn/ui/media/media_controls.h"

#include <QPointer>

class KMediaGraphs;
class KxVynView;
namespace drawing {
class AbstractShape;
}

/// Lies below the selected video or sound in the slide pane, and plays it where it lies.
class KxVynMediaBarWidget : public MediaControls {
    Q_OBJECT
public:
    explicit KxVynMediaBarWidget(KxVynView *view);
    ~KxVynMediaBarWidget() override;

protected:
    bool event(QEvent *event) override;

private:
    /// Once for each time that something may have changed.
    void follow();
    QRect placeOf(const drawing::AbstractShape *shape) const;
    void tellAbout(const drawing::AbstractShape *shape);

    KxVynView *const m_view;
    QToolButton *const m_about, *const m_cover, *const m_trim;
    ObjectRef<drawing::AbstractShape> m_shape;
    QPointer<KMediaGraphs> m_graphs; ///< of the presentation whose medium it is
};
