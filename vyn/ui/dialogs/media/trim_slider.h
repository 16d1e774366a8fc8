#pragma once
#include <QWidget>

/// To the hundredth, so that nothing jumps while a handle moves: "01:05.43", "01:02:05.00".
QString formatTrimTime(qint64 milliseconds);

/// A time line with three handles: the start and the end of what is to be played, and where it plays now. Milliseconds.
class KTrimMediaSlider : public QWidget {
    Q_OBJECT
public:
    enum Handle { NoHandle, Start, Current, End };
    /// What is played stays longer than that.
    static constexpr qint64 LeastLength = 10;
    /// Of a turn of the wheel, and of the buttons beside it.
    static constexpr qint64 Step = 358;

    explicit KTrimMediaSlider(QWidget *parent = nullptr);
    void setLength(qint64 length);
    qint64 length() const { return m_length; }
    qint64 value(Handle handle) const { return m_values[handle]; }
    /// Start and end leave something between them. What is cut off can be looked at, too.
    void setValue(Handle handle, qint64 value);
    /// The one that was moved last.
    Handle activeHandle() const { return m_active; }
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return { 0, sizeHint().height() }; }

Q_SIGNALS:
    /// By the user.
    void moved(int handle);

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    /// Arrows move the handle that was used last; up and down choose another.
    void keyPressEvent(QKeyEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void leaveEvent(QEvent *event) override;

private:
    /// Nearest of both ends when one is hit, else the place that plays.
    Handle handleAt(int x) const;
    double xOf(qint64 value) const;
    qint64 valueAt(int x) const;
    void move(Handle handle, qint64 value);

    qint64 m_length = 0;
    qint64 m_values[4] = {};
    Handle m_active = Start, m_hovered = NoHandle;
};
