#pragma once
#include "vyn/interaction/outline/outline.h"

#include <QTextEdit>

class KVPresentation;
struct IKVynView;

/// The column in which people write a presentation as a list: slides with their titles and texts. It shows what the
/// slides hold and passes every change on to them; its own document is never the truth.
class KxOutlineEdit : public QTextEdit {
    Q_OBJECT
public:
    /// The view tells which slide is shown, and shows the one that is written in.
    KxOutlineEdit(IKVynView *slideView, QWidget *parent);

protected:
    bool event(QEvent *event) override;
    void showEvent(QShowEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void inputMethodEvent(QInputMethodEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;
    bool canInsertFromMimeData(const QMimeData *source) const override;
    void insertFromMimeData(const QMimeData *source) override;

private:
    using Place = Outline::Place;
    enum Joining { OwnStep, JoinTyping };

    KVPresentation *presentation() const;
    /// Brings the text in line with the slides.
    void refresh();
    void show(const std::vector<Outline::Paragraph> &wanted);
    void format(int block);
    void followShownSlide();
    void onCaretMoved();
    void showSlideOfCaret();

    Place placeAt(int position) const;
    int positionOf(Place place) const;
    Place selectionStart() const { return placeAt(textCursor().selectionStart()); }
    Place selectionEnd() const { return placeAt(textCursor().selectionEnd()); }

    /// One step of the undo history. A pause, another place or another change in between begins a new one.
    void change(Joining joining, const std::function<Place()> &edit);
    void write(const QString &text);
    void indent(int by);
    /// What the user answers before slides go with more on them than their text.
    bool mayDelete(int firstSlide, int lastSlide);
    bool mayReplace(Place from, Place to);
    void cutSelection();

    IKVynView *m_slideView;
    std::unique_ptr<Outline> m_outline;
    std::vector<Outline::Paragraph> m_shown;
    int m_changeCount = -1; ///< of the presentation, when it was read
    int m_typedAt = -1; ///< the caret after the last typed character; -1: the next one begins a step
    int m_undoCount = 0;
    bool m_busy = false;
};
