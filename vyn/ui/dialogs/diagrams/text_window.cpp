// The words of a diagram as an outline beside it: a line for each point, indented ones below the others.
#include "core/app/application/application.h"
#include "core/app/command/undo_command.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/app/style/draw_help.h"
#include "core/app/window/main_window.h"
#include "core/drawing/group_shape.h"
#include "core/markup/shape_markup.h"
#include "core/runtime/texts.h"
#include "core/smartart/diagram.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/commands/diagrams/diagrams.h"
#include "vyn/commands/dispatch/active_window.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/ui/registration.h"

#include <QAbstractTextDocumentLayout>
#include <QApplication>
#include <QKeyEvent>
#include <QLabel>
#include <QPainter>
#include <QPointer>
#include <QScrollBar>
#include <QTextBlock>
#include <QTextEdit>
#include <QTimer>
#include <QVBoxLayout>

using namespace drawing;
using namespace drawing::smartart;

namespace {

constexpr ULONG UndoCommand = 42013, RedoCommand = 42014;

/// Which point a line shows.
struct PointOfLine : QTextBlockUserData {
    explicit PointOfLine(const QString &id)
        : id(id)
    {
    }
    const QString id;
};

class OutlineEdit final : public QTextEdit {
public:
    explicit OutlineEdit(QWidget *parent)
        : QTextEdit(parent)
    {
        setAcceptRichText(false);
        setUndoRedoEnabled(false); // the document's own steps count
        document()->setIndentWidth(Indent);
        document()->setDocumentMargin(Indent);
    }

    std::vector<OutlineLine> lines() const
    {
        std::vector<OutlineLine> lines;
        for (QTextBlock block = document()->begin(); block.isValid(); block = block.next()) {
            const auto *point = static_cast<PointOfLine *>(block.userData());
            QString text = block.text();
            text.replace(QChar::LineSeparator, QLatin1Char('\v'));
            lines.push_back({ block.blockFormat().indent(), text, point ? point->id : QString() });
        }
        // The empty line of an empty diagram is no point.
        if (lines.size() == 1 && lines.front().text.isEmpty() && lines.front().id.isNull())
            lines.clear();
        return lines;
    }
    void setLines(const std::vector<OutlineLine> &lines)
    {
        const QSignalBlocker quiet(this);
        const int position = textCursor().position();
        clear();
        QTextCursor cursor(document());
        for (size_t i = 0; i < lines.size(); ++i) {
            if (i)
                cursor.insertBlock();
            QString text = lines[i].text;
            cursor.insertText(text.replace(QLatin1Char('\v'), QChar(QChar::LineSeparator)));
            format(cursor, lines[i].level);
        }
        setIds(lines);
        cursor.setPosition(qMin(position, document()->characterCount() - 1));
        setTextCursor(cursor);
    }
    /// Lines that were new have their points now.
    void setIds(const std::vector<OutlineLine> &lines)
    {
        QTextBlock block = document()->begin();
        for (const OutlineLine &line : lines) {
            if (block.isValid())
                block.setUserData(new PointOfLine(line.id));
            block = block.next();
        }
    }

protected:
    void keyPressEvent(QKeyEvent *event) override
    {
        const auto run = [](ULONG command) {
            if (KVDocumentWindow *window = getActiveDocumentWindow())
                window->runCommand(command);
        };
        if (event->matches(QKeySequence::Undo))
            run(UndoCommand);
        else if (isRedoKey(event))
            run(RedoCommand);
        else if (event->key() == Qt::Key_Tab)
            shift(1);
        else if (event->key() == Qt::Key_Backtab)
            shift(-1);
        else if ((event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) && isEmptyLineNext())
            moveCursor(QTextCursor::NextBlock); // filled before there are more
        else if (event->key() == Qt::Key_Backspace && !textCursor().hasSelection() && textCursor().atBlockStart() && textCursor().blockFormat().indent())
            shift(-1);
        else
            QTextEdit::keyPressEvent(event);
    }
    bool focusNextPrevChild(bool) override { return false; } // Tab is for levels
    void paintEvent(QPaintEvent *event) override
    {
        QTextEdit::paintEvent(event);
        QPainter painter(viewport());
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        painter.setBrush(palette().text());
        const QPointF shift(-horizontalScrollBar()->value(), -verticalScrollBar()->value());
        const double radius = fontMetrics().height() / 8.0;
        for (QTextBlock block = document()->begin(); block.isValid(); block = block.next()) {
            const QRectF box = document()->documentLayout()->blockBoundingRect(block).translated(shift);
            const double x = Indent + block.blockFormat().indent() * Indent - Indent / 2.0 + shift.x();
            painter.drawEllipse(QPointF(x, box.top() + fontMetrics().height() / 2.0), radius, radius);
        }
    }

private:
    static constexpr int Indent = 18;

    bool isEmptyLineNext() const
    {
        const QTextBlock block = textCursor().block(), next = block.next();
        return textCursor().atBlockEnd() && !block.text().isEmpty() && next.isValid() && next.text().isEmpty();
    }
    static void format(QTextCursor &cursor, int level)
    {
        QTextBlockFormat format;
        format.setIndent(level);
        cursor.mergeBlockFormat(format);
    }
    /// Not deeper than one level below the line before.
    void shift(int by)
    {
        QTextCursor cursor = textCursor();
        const QTextBlock last = document()->findBlock(cursor.selectionEnd());
        for (QTextBlock block = document()->findBlock(cursor.selectionStart()); block.isValid(); block = block.next()) {
            const int above = block.previous().isValid() ? block.previous().blockFormat().indent() : -1;
            QTextCursor line(block);
            format(line, qBound(0, block.blockFormat().indent() + by, above + 1));
            if (block == last)
                break;
        }
        viewport()->update();
        Q_EMIT textChanged();
    }
};

class KxDiagramTextDlg final : public KxStyleDialog {
public:
    KxDiagramTextDlg(QWidget *parent, GroupShape *group)
        : KxStyleDialog(parent)
        , m_group(group)
        , m_edit(new OutlineEdit(this))
    {
        setWindowTitle(QCoreApplication::translate("Diagrams", "Diagram Text"));
        setWndClassName(this, "KxDiagramTextDlg");
        setAttribute(Qt::WA_DeleteOnClose);
        auto *all = new QVBoxLayout(this);
        all->addWidget(m_edit, 1);
        auto *hint = new QLabel(QCoreApplication::translate("Diagrams", "Enter adds a point, Tab and Shift+Tab change its level."), this);
        hint->setWordWrap(true);
        all->addWidget(hint);
        resize(qRound(KQIVStyle::dpiScaled(260)), qRound(KQIVStyle::dpiScaled(320)));
        refresh();
        // The diagram follows when somebody pauses; each pause is one step to undo.
        constexpr int Pause = 350, Interval = 200;
        m_pause.setSingleShot(true);
        m_pause.setInterval(Pause);
        connect(&m_pause, &QTimer::timeout, this, [this] { store(); });
        connect(m_edit, &QTextEdit::textChanged, this, [this] { m_pause.start(); });
        // Undoing, writing in the shapes and deleting the diagram tell nobody outside of the document.
        auto *watch = new QTimer(this);
        connect(watch, &QTimer::timeout, this, [this] { refresh(); });
        watch->start(Interval);
    }
    ~KxDiagramTextDlg() override
    {
        if (m_pause.isActive())
            store();
    }
    GroupShape *group() const { return m_group.get(); }

private:
    bool isAlive() const { return documentOf(m_group.get()) && m_group.get()->hasSmartArt(); }

    /// Work went on with something else in the window.
    bool isLeft() const
    {
        const QWidget *window = parentWidget() ? parentWidget()->window() : nullptr;
        const QList<AbstractShape *> shapes = selection::shapes();
        return window && QApplication::activeWindow() == window
            && std::none_of(shapes.begin(), shapes.end(), [this](AbstractShape *shape) { return diagramAround(shape) == m_group.get(); });
    }

    void store()
    {
        if (!isAlive())
            return;
        const std::vector<OutlineLine> lines = m_edit->lines();
        diagrams::change(m_group.get(), "Diagram Text", [&](Diagram &diagram) {
            if (diagram.model.outline() == lines)
                return QString();
            diagram.model.setOutline(lines);
            return QStringLiteral("");
        });
        m_digest.clear();
        refresh();
    }
    void refresh()
    {
        if (!isAlive() || isLeft()) {
            close();
            return;
        }
        if (m_pause.isActive())
            return;
        const QString digest = dml::contentDigest(m_group.get());
        if (digest == m_digest)
            return;
        m_digest = digest;
        const std::vector<OutlineLine> lines = Diagram(m_group.get()).model.outline();
        std::vector<OutlineLine> shown = m_edit->lines();
        const bool isSame = lines.size() == shown.size() && std::equal(lines.begin(), lines.end(), shown.begin(),
            [](const OutlineLine &a, const OutlineLine &b) { return a.level == b.level && a.text == b.text; });
        if (isSame)
            m_edit->setIds(lines);
        else
            m_edit->setLines(lines);
    }
    const ObjectRef<GroupShape> m_group;
    OutlineEdit *m_edit;
    QTimer m_pause;
    QString m_digest; ///< of the shapes as they were when the lines were read
};

}

void registerDiagramTexts()
{
    diagrams::Windows windows;
    windows.editTexts = [](GroupShape *group) {
        static QPointer<KxDiagramTextDlg> shown;
        if (shown && shown->group() != group)
            shown->close();
        if (!shown || !shown->isVisible()) {
            QWidget *window = KxApplication::currentMainWindow();
            shown = new KxDiagramTextDlg(window, group);
            shown->show();
            // To the left, where the list of slides can be spared for a while.
            if (window)
                shown->move(window->frameGeometry().left() + 16, window->frameGeometry().center().y() - shown->height() / 2);
        }
        shown->show();
        shown->raise();
        shown->activateWindow();
    };
    diagrams::setWindows(windows);
}
