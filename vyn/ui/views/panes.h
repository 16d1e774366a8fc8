#pragma once
// What a page of a document window is built from: a view with its scroll bars, and with rulers where slides are edited.
#include <QPointer>
#include <QWidget>

class KxMainWindow;
class KxScrollBar;
class KxVynRuler;
class KVynRulerHeader;
class KxVynView;
struct IKScrollBar;
struct IKVynView;
class KCommand;

enum PaneOption {
    ShowHorizontalBar = 1,
    ShowVerticalBar = 2,
    BrowseOnVerticalBar = 8, ///< buttons at its end turn slides
};

/// Wraps a scroll bar of the core, so that a layout can hide it as a whole.
class KxVynScrollBar : public QWidget {
    Q_OBJECT
public:
    KxVynScrollBar(IKScrollBar *bar, Qt::Orientation orientation, QWidget *parent, KCommand *extension = nullptr);
    KxScrollBar *scrollBar() const { return m_bar; }

Q_SIGNALS:
    void resized();

protected:
    void resizeEvent(QResizeEvent *event) override;

private:
    KxScrollBar *m_bar;
};
class KxVynHScrollBar : public KxVynScrollBar {
public:
    KxVynHScrollBar(IKScrollBar *bar, QWidget *parent, KCommand *extension = nullptr)
        : KxVynScrollBar(bar, Qt::Horizontal, parent, extension)
    {
    }
};
class KxVynVScrollBar : public KxVynScrollBar {
public:
    KxVynVScrollBar(IKScrollBar *bar, QWidget *parent, KCommand *extension = nullptr)
        : KxVynScrollBar(bar, Qt::Vertical, parent, extension)
    {
    }
};

/// Thumbnails, outline, notes, sorter, preview.
class KxVynPane : public QWidget {
    Q_OBJECT
public:
    KxVynPane(QWidget *parent, IKVynView *view, const QString &name, unsigned options);

    KxVynView *view() const { return m_view; }
    KxVynHScrollBar *horizontalScrollBar() const { return m_horizontal; }
    KxVynVScrollBar *verticalScrollBar() const { return m_vertical; }
    /// Pixels beside the view: margins and the vertical bar.
    int chromeWidth() const;
    QSize minimumSizeHint() const override;

private:
    KxVynHScrollBar *m_horizontal;
    KxVynVScrollBar *m_vertical;
    KxVynView *m_view;
};

/// The slide, master or notes page that is being edited.
class KxVynSlidePane : public QWidget {
    Q_OBJECT
    Q_PROPERTY(QWidget *smartBeautify READ extraWidget WRITE setExtraWidget)
public:
    KxVynSlidePane(QWidget *parent, IKVynView *view, const QString &name, unsigned options);

    KxVynView *view() const { return m_view; }
    KxVynHScrollBar *horizontalScrollBar() const { return m_horizontal; }
    KxVynVScrollBar *verticalScrollBar() const { return m_vertical; }
    /// The buttons of the bars run commands of that main window; null for none.
    void useCommands(const KxMainWindow *window);
    /// Below everything; the one before is deleted.
    void setExtraWidget(QWidget *widget);
    QWidget *extraWidget() const { return m_extra; }

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void showRulers();

    KxVynRuler *m_rulers[2]; ///< horizontal, vertical
    KVynRulerHeader *m_corner;
    KxVynHScrollBar *m_horizontal;
    KxVynVScrollBar *m_vertical;
    KxVynView *m_view;
    QPointer<QWidget> m_extra;
    unsigned m_options;
};
