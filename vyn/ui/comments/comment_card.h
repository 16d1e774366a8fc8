#pragma once
#include "core/base/ptr.h"
#include "core/runtime/typing.h"
#include "vyn/view/painting/comment_markers.h"

#include <QPointer>
#include <QTimer>
#include <QWidget>

class KPopupWidget;
class KxCommentEdit;
class KxVynView;
class QAbstractButton;
class QLabel;

/// The card beside a comment's marker: who wrote it, when, and the words. What was typed is kept when the card closes.
class KxCommentWidget : public QWidget, public IKVynCommentService {
    Q_OBJECT
public:
    explicit KxCommentWidget(KxVynView *view);
    ~KxCommentWidget() override;

    void preview(IComment *comment, const QRect &marker) override;
    void show(IComment *comment, const QRect &marker) override;
    void edit(IComment *comment, const QRect &marker) override;
    void hide() override;
    bool confirm(Question question) override;

    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    /// Hidden; while the pointer rests on the marker; until a click elsewhere; with a caret.
    enum Mode { Hidden, Hovered, Pinned, Editing };
    void open(Mode mode, IComment *comment, const QRect &marker);
    void loadComment();
    void runShortcut(const QKeySequence &keys);
    void closed();
    void keepText();
    void goOnAfterVisit(const QPoint &pressed);
    bool fits() const;

    KxVynView *const m_view; ///< may live longer than its pane
    QPointer<KPopupWidget> m_popup;
    QLabel *m_author, *m_date, *m_more;
    QAbstractButton *m_close;
    KxCommentEdit *m_edit;

    Mode m_mode = Hidden;
    zbase::tv_stdptr<IComment> m_comment;
    QRect m_marker; ///< on the screen
    QString m_text; ///< as the comment has it
    int m_colors = 0; ///< of its author
    QTimer m_pause; ///< in the typing
    QPointer<QTimer> m_visit; ///< to another document, from writing
    const TypingPlace m_typing { [this] { keepText(); } };
};
