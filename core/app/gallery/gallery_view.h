#pragma once
#include "core/app/gallery/gallery_model.h"
#include "core/app/ribbon/tool_button.h"

#include <QScrollArea>

class KGalleryCommand;

/// Draws a model's items in rows and turns pointer and keys into hovering and clicks.
class KGalleryView : public QWidget {
    Q_OBJECT
public:
    using ViewType = KGalleryViewType;

    KGalleryView(KGalleryAbstractModel *model, ViewType type, QWidget *parent, bool = false, int = 1, int = 2);

    KGalleryAbstractModel *model() const { return m_model; }
    void setModel(KGalleryAbstractModel *model);
    ViewType viewType() const { return m_type; }
    void setUnExtendItemMargins(const QMargins &margins);

    QRect itemRect(int index) const;
    int itemAt(const QPoint &position) const;
    /// -1: none.
    int itemWithKeys() const;
    int heightForWidth(int width) const override;
    bool hasHeightForWidth() const override { return true; }
    QSize sizeHint() const override;
    int contentHeight() const { return m_height; }

    /// First pixel shown, for views that show a part only.
    int viewPort() const { return m_offset; }
    void setViewPort(int offset);
    /// Scrolls the row of an item into sight.
    void setViewPortTo(int index);
    int maxViewPort() const;

Q_SIGNALS:
    void layoutChanged();
    void viewPortChanged(int offset);

protected:
    bool event(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void showEvent(QShowEvent *event) override;
    void hideEvent(QHideEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void leaveEvent(QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;

private:
    int arrange(int width, QVector<QRect> *rects) const;
    void relayout();
    void choose(int index);
    void closePopup();
    void addKeyTips(class KKeyTipsEvent *event) const;
    int neighbour(int index, int key) const;

    QPointer<KGalleryAbstractModel> m_model;
    ViewType m_type;
    QMargins m_margins;
    QVector<QRect> m_rects;
    int m_height = 0, m_offset = 0, m_pressed = -1;
};

/// A view that scrolls when it has more rows than fit.
class KScrollGalleryView : public QScrollArea {
    Q_OBJECT
public:
    KScrollGalleryView(KGalleryAbstractModel *model, KGalleryViewType type, QWidget *parent);
    KGalleryView *galleryView() const { return m_view; }
    QSize sizeHint() const override;
    void setGalleryViewWidth(int width) { m_width = width; }
    void setMaxHeight(int height) { m_maxHeight = height; }

protected:
    void showEvent(QShowEvent *event) override;

private:
    KGalleryView *m_view;
    int m_width = 0, m_maxHeight = 0;
};

/// The same with entries below that don't scroll.
class KFixedScrollGalleryView : public QWidget {
    Q_OBJECT
public:
    KFixedScrollGalleryView(KGalleryAbstractModel *model, KGalleryViewType type, QWidget *parent);
    KScrollGalleryView *scrollView() const { return m_scroll; }
    KGalleryAbstractModel *fixedModel() const { return m_fixedModel; }
    void insertFixedViewItem(int index, KGalleryModelAbstractItem *item);

Q_SIGNALS:
    void fixedIdxClick(KGalleryModelAbstractItem *item);

private:
    KScrollGalleryView *m_scroll;
    KGalleryAbstractModel *m_fixedModel;
    KGalleryView *m_fixed;
    QWidget *m_line; ///< between both
};

/// The drop-down of a gallery command: its items, and its sub-commands as a menu below.
class KGallery : public QWidget {
    Q_OBJECT
public:
    /// items: a widget that shows the choice in its own way.
    KGallery(KGalleryCommand *command, QWidget *parent, QWidget *items = nullptr);
    KScrollGalleryView *getView() const { return m_view; }
    void setGalleryViewWidth(int width);

private:
    KScrollGalleryView *m_view = nullptr;
    QWidget *m_menu = nullptr;
};
using KScrollGallery = KGallery;

/// A widget that belongs to a command: shown, usable and refreshed with it.
template <class W>
class KCommandWidgetBridge {
public:
    explicit KCommandWidgetBridge(KCommand *command = nullptr)
        : m_command(command)
    {
    }
    virtual ~KCommandWidgetBridge() = default;
    KCommand *command() const { return m_command; }

private:
    QPointer<KCommand> m_command;
};

/// A gallery inside the ribbon: some of its rows, and buttons to the others and to the drop-down.
class KGalleryCentralWidget : public QWidget, public KRibbonItem {
    Q_OBJECT
public:
    explicit KGalleryCentralWidget(KGalleryCommand *command, QWidget *parent);

    KGalleryView *view() const { return m_view; }
    QAbstractButton *extendButton() const { return m_more; }

    void setItemForm(KItemForm form) override;
    QSize itemSize(KItemForm form) const override;
    QSize sizeHint() const override;

Q_SIGNALS:
    void galleryInlineShow();

protected Q_SLOTS:
    virtual void extendButtonClicked();

protected:
    void resizeEvent(QResizeEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void showEvent(QShowEvent *event) override;
    int widthFor(int columns) const;

private:
    void showWholeRows();
    int m_page = 0; ///< how far the arrows scroll
    mutable int m_cell = 0; ///< of the last picture, also once there are none: rooms beside it don't change
    void updateButtons();
    QPointer<KGalleryCommand> m_galleryCommand;
    KGalleryView *m_view;
    QAbstractButton *m_up, *m_down, *m_more;
    QPoint m_offset;
    bool m_open = false;
};

class KGalleryInline : public KGalleryCentralWidget, public KCommandWidgetBridge<QWidget> {
    Q_OBJECT
public:
    KGalleryInline(KGalleryCommand *command, QWidget *parent);

protected Q_SLOTS:
    void extendButtonClicked() override;
};

class KGalleyInlineStyle : public KGalleryInline {
    Q_OBJECT
public:
    using KGalleryInline::KGalleryInline;
};
