#pragma once
#include "vyn/ui/panes/animation/effect_rows.h"

#include <QAbstractScrollArea>
#include <QBasicTimer>

#include <set>

class KxVynTimeRuler;

/// The effects of a slide: when each begins, what it does to what, and how long it takes. It shows and asks for changes;
/// the pane makes them.
class KxVynAnimationList : public QAbstractScrollArea {
    Q_OBJECT
    friend class SpokenEffects;
public:
    explicit KxVynAnimationList(QWidget *parent);

    /// inherited: they stand above the others, and nobody can select them.
    void setRows(std::vector<AnimationGroup> groups, std::vector<InheritedEffectRecord> inherited = {});
    bool isEmpty() const;
    const ItemEffectInfo *find(int id) const;

    // By id, in the order in which they were selected.
    const std::vector<int> &selected() const { return m_selected; }
    void setSelected(const std::vector<int> &ids);
    void selectAll();

    /// Texts whose effects all show, as ItemEffectInfo::text.
    const std::set<std::pair<unsigned, int>> &unfolded() const { return m_open; }
    void setUnfolded(const std::set<std::pair<unsigned, int>> &texts);

    bool isAdvancedTimelineShown() const { return m_showsTimes; }
    void showTimeline(bool on);
    KxVynTimeRuler *ruler() const { return m_ruler; }
    /// The moment that plays: a click, as in ItemEffectInfo, and the seconds since. -1: none.
    void setPlayPosition(int click, double seconds);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

Q_SIGNALS:
    /// Comes before each press and key: the slide may have changed since it was last looked at.
    void aboutToBeUsed();
    void selectionEdited();
    void foldingEdited();
    /// Of the selected effects, beside a rectangle of the screen.
    void menuRequested(const QRect &beside);
    /// Of what comes from the layout or master, at a point of the screen.
    void inheritedMenuRequested(const QPoint &at, bool ofMaster);
    void optionsRequested(bool timing);
    void removeRequested();
    /// The selected effects go before the one at that place.
    void dropped(int group, int index);
    /// Meanwhile: the effect behind which they would go; 0 for none.
    void dropPlaceChanged(int after);
    void hovered(int id);
    // Seconds. A time bar was dragged.
    void delayEdited(int id, double delay);
    void durationEdited(int id, double delay, double duration);
    void passesEdited(int id, double passes);
    /// How long letters or words wait for each other.
    void waitEdited(int id, double wait);

protected:
    bool event(QEvent *event) override;
    bool viewportEvent(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;
    void timerEvent(QTimerEvent *event) override;
    void scrollContentsBy(int dx, int dy) override;

private:
    /// What stands below each other: titles, effects, and strips that fold the effects of one text.
    struct AnimationItem {
        enum Kind { Title, Effect, Fold, Inherited } kind;
        int group, row; ///< of a strip: the last row above it
        bool isFixed() const { return kind == Title || kind == Inherited; }
        int count = 1; ///< of effects that it stands for
        int top = 0, height = 0;
    };
    enum BarPart { NoPart, Begin, Body, End, FirstPiece, PassEnd }; ///< FirstPiece: where the first letter or word has come

    void layoutRows();
    int lineAt(const QPoint &point) const;
    int lineOf(int id) const;
    QRect rectOf(const AnimationItem &line) const;
    QRect menuRect(const AnimationItem &line) const;
    std::vector<int> idsOf(const AnimationItem &line) const;
    const ItemEffectInfo &row(const AnimationItem &line) const { return m_groups[size_t(line.group)].rows[size_t(line.row)]; }
    bool isSelected(int id) const;
    /// The first one that the strip folds.
    std::pair<unsigned, int> textOf(const AnimationItem &strip) const;
    bool isOpen(const AnimationItem &strip) const { return m_open.count(textOf(strip)); }
    void toggleRun(AnimationItem strip);
    void ensureVisible(const AnimationItem &line);

    void setCurrent(int line);
    void select(std::vector<int> ids);
    void selectTo(int line);
    void toggle(int line);
    void navigate(QKeyEvent *event);
    void openMenu(int line);

    int timelineLeft() const;
    QRectF barRect(const AnimationItem &line) const;
    BarPart hitTestTimeBar(const AnimationItem &line, const QPoint &point) const;
    void dragTimeBar(const QPoint &point);
    void updateAutoScrollTimer(bool isNear);
    bool isSelectionContiguous() const;
    bool takesTextsWholeTo(int group) const;
    void commitTimeBarDrag();
    void updateDragTarget(const QPoint &point);
    void endDrag();
    QString rowToolTip(const AnimationItem &line, BarPart part) const;
    static QString tipOfPieces(const ItemEffectInfo &row);

    /// Around the effects of a text and their strip.
    void paintRunFrames(QPainter *painter) const;
    void paintLine(QPainter *painter, int line) const;
    void paintEffectRow(QPainter *painter, const QRect &rect, const AnimationItem &line) const;
    void paintTimeBar(QPainter *painter, const AnimationItem &line) const;
    /// Where effects of the chosen click follow upon others.
    void paintClickGroupMarkers(QPainter *painter) const;
    /// It plays after the same click as a selected effect.
    bool isOfChosenClick(const AnimationItem &line) const;
    void paintInherited(QPainter *painter, const QRect &rect, const InheritedEffectRecord &own) const;

    std::vector<AnimationGroup> m_groups;
    std::vector<InheritedEffectRecord> m_inherited;
    std::vector<AnimationItem> m_lines;
    std::vector<int> m_selected;
    std::set<std::pair<unsigned, int>> m_open; ///< texts whose effects all show
    int m_current = -1, m_hovered = -1; ///< lines
    int m_anchor = 0; ///< the effect from which Shift selects
    bool m_overMenu = false;
    bool m_showsTimes = false;
    int m_playedClick = -1;
    double m_playedTime = 0;
    KxVynTimeRuler *const m_ruler;

    enum Drag { NoDrag, Pressed, RowDrag, BarDrag } m_drag = NoDrag;
    QPoint m_press;
    ulong m_since = 0; ///< when, by the display's clock
    double m_pressTime = 0; ///< the ruler may scroll meanwhile
    int m_pressed = -1;
    bool m_selectsOnRelease = false;
    BarPart m_part = NoPart;
    ItemEffectInfo m_dragged; ///< with the times that the bar shows now
    int m_dropGroup = -1, m_dropIndex = -1, m_dropY = -1;
    QBasicTimer m_scrolling;
};
