#pragma once
#include "vyn/ui/views/ruler/ruler_text.h"

#include <QWidget>

struct IKVynView;

/// Above or beside a slide: its scale, from the middle of the page, and while text is edited from the start of its lines,
/// with indents and tab stops that can be dragged.
class KxVynRuler : public QWidget {
    Q_OBJECT
public:
    /// The view is the widget of the pane, whose pixels the ruler shares along its length.
    KxVynRuler(Qt::Orientation orientation, IKVynView *pane, QWidget *view, QWidget *parent);

    /// The one that it was made for.
    QWidget *view() const { return m_view; }
    bool isHorizontal() const { return m_horizontal; }
    /// Looks whether page or text have moved or changed. Cheap, so that it may be asked at every turn.
    void refresh();
    static int thickness();

    /// A TxTabStops::Kind: what a click adds, in all windows.
    static int newTabKind();
    static void setNewTabKind(int kind);
    static void drawTab(QPainter *painter, QPointF foot, int kind, double size);

    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;
    bool event(QEvent *event) override;

private:
    struct Look {
        double pageStart = 0, pageEnd = 0; ///< pixels
        double pixelsOfTwip = 0;
        int unit = 0;
        std::optional<RulerText> text;
        bool operator==(const Look &other) const;
    };
    enum Grip { Nothing, FirstLine, Hanging, WholeParagraph, Tab, DefaultTab, Beside };
    struct Hit {
        Grip grip = Nothing;
        int tab = -1;
        double aside = 0; ///< from its middle to the pointer, pixels
    };

    Look look() const;
    double along(const QPoint &point) const { return m_horizontal ? point.x() : point.y(); }
    double across(const QPoint &point) const { return m_horizontal ? point.y() : point.x(); }
    Hit hit(const QPoint &point) const;
    double snapped(double twips, bool freely) const;
    void drag(const QPoint &point, bool freely);
    void endDrag();
    void showGuide(double twips);
    void drawScale(QPainter *painter, double from, double to, double origin) const;
    void drawMarks(QPainter *painter) const;

    const bool m_horizontal;
    IKVynView *m_pane;
    QWidget *m_view;
    QWidget *m_guide = nullptr; ///< across the slide, while something is dragged
    Look m_look;
    Hit m_dragged;
    QPoint m_pressed;
    ulong m_since = 0; ///< when, by the display's clock
    bool m_moved = false;
    RulerText m_result; ///< what the drag would leave
};

/// Where the two rulers meet: the kind of the next tab stop.
class KVynRulerHeader : public QWidget {
    Q_OBJECT
public:
    explicit KVynRulerHeader(QWidget *parent);

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
};
