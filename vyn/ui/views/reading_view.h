#pragma once
#include "vyn/ui/views/document_view.h"
#include "vyn/ui/views/show_fingers.h"

/// A show inside the document window. While it is held, as when the window is moved, the show rests.
class KxVynReadingView : public ShowFingersView<KxVynView> {
    Q_OBJECT
public:
    KxVynReadingView(QWidget *parent, IKView *view, const QString &name);
    /// The show paints its present picture again.
    void forceUpdate();

protected:
    bool event(QEvent *event) override;
    void customEvent(QEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void hideEvent(QHideEvent *event) override;
    void showEvent(QShowEvent *event) override;
    void notifyResize() override;

private:
    void hold(bool on);
    bool m_held = false, m_noticed = false;
    int m_wheel = 0;
};

/// A view of the presenter's page: keeps the shape of a slide at every width.
class KxVynViewPodium : public ShowFingersView<KxVynView> {
    Q_OBJECT
public:
    KxVynViewPodium(QWidget *parent, IKView *view, KxScrollBar *horizontal, KxScrollBar *vertical, const QString &name);
    /// Twips; only the proportion counts.
    void setAspectSize(float width, float height);
    QSize sizeHint() const override { return m_aspect.toSize(); }
    int heightForWidth(int width) const override;

protected:
    bool event(QEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;

private:
    QSizeF m_aspect { 19200, 10800 };
    int m_wheel = 0;
};
