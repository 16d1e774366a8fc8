#pragma once
// The points of a diagram as lines that people write; indented ones lie below those before them.
#include "core/base/types.h"
#include "core/smartart/data_model.h"

#include <QTextBlock>
#include <QTextEdit>

#include <functional>

class OutlineEdit final : public QTextEdit {
public:
    explicit OutlineEdit(QWidget *parent = nullptr);

    /// New lines have no id yet.
    std::vector<drawing::smartart::OutlineLine> lines() const;
    void setLines(const std::vector<drawing::smartart::OutlineLine> &lines);
    /// Lines that were new have their points now.
    void setIds(const std::vector<drawing::smartart::OutlineLine> &lines);
    /// Their lines are crossed out at the front.
    void setHidden(const QStringList &points);
    /// Undo and Redo are steps of the document that the lines belong to.
    std::function<void(ULONG command)> run = [](ULONG) {};

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;
    bool focusNextPrevChild(bool) override { return false; } // Tab is for levels
    void paintEvent(QPaintEvent *event) override;
    /// Lines take their levels along, as tabs.
    QMimeData *createMimeDataFromSelection() const override;
    void insertFromMimeData(const QMimeData *source) override;

private:
    QStringList m_hidden;

    /// Lines run as people read them.
    void turnLines();
    bool isEmptyLineNext() const;
    bool isTeamNext() const;
    /// A new line right behind a boss is one more of the team; the others keep their boss.
    void addToTeam();
    /// With all that lies below them; not deeper than one level below the line before.
    void shift(int by);
    /// Who rises leaves the colleagues listed behind, from rest on, with their boss.
    void moveBehindTeam(int first, QTextBlock rest, int level);
    /// Lines may be deleted meanwhile: what is left of them stays the first one, or the one below when nothing of the first one is left.
    template <class Edit>
    void keepLine(Edit &&edit);
    /// The same for lines that are deleted between this call and that of its result.
    std::function<void()> lineKeeper();
};
