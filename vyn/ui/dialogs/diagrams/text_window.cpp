// The words of a diagram as an outline beside it: a line for each point, indented ones below the others.
#include "core/app/application/application.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/app/popup/popup.h"
#include "core/app/style/draw_help.h"
#include "core/app/window/main_window.h"
#include "core/drawing/group_shape.h"
#include "core/layer/visual.h"
#include "core/markup/shape_markup.h"
#include "core/runtime/texts.h"
#include "core/runtime/typing.h"
#include "core/smartart/diagram.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/commands/diagrams/diagrams.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/ui/dialogs/diagrams/outline_edit.h"
#include "vyn/ui/dialogs/save_key.h"
#include "vyn/ui/registration.h"

#include <QApplication>
#include <QLabel>
#include <QPointer>
#include <QTimer>
#include <QVBoxLayout>

using namespace drawing;
using namespace drawing::smartart;

namespace {

// Keeps the editor and the diagram alike in both directions. Typing starts m_pause, whose end
// calls store() to write the lines into the diagram; a second timer calls refresh() to read
// changes made elsewhere. The window closes itself when the diagram is gone or work goes on with
// something else.
class KxDiagramTextDlg final : public KxStyleDialog {
public:
    KxDiagramTextDlg(QWidget *parent, GroupShape *group)
        : KxStyleDialog(parent)
        , m_group(group)
        , m_edit(new OutlineEdit(this))
        , m_hiddenHint(new QLabel(QCoreApplication::translate("Diagrams", "The layout has no room for the points marked with ×."), this))
    {
        setWindowTitle(QCoreApplication::translate("Diagrams", "Diagram Text"));
        setWndClassName(this, "KxDiagramTextDlg");
        // Closing is enough to get rid of the window; the QPointer in registerDiagramTexts()
        // becomes null by itself.
        setAttribute(Qt::WA_DeleteOnClose);
        auto *all = new QVBoxLayout(this);
        all->addWidget(m_edit, 1);
        auto *hint = new QLabel(QCoreApplication::translate("Diagrams", "Enter adds a point, Tab and Shift+Tab change its level."), this);
        hint->setWordWrap(true);
        all->addWidget(hint);
        m_hiddenHint->setWordWrap(true);
        all->addWidget(m_hiddenHint);
        resize(qRound(KQIVStyle::dpiScaled(260)), qRound(KQIVStyle::dpiScaled(320)));
        refresh();
        // The diagram follows when somebody pauses; each pause is one step to undo.
        constexpr int Pause = 350, Interval = 200;
        m_pause.setSingleShot(true);
        m_pause.setInterval(Pause);
        connect(&m_pause, &QTimer::timeout, this, [this] { store(); });
        // Starting a running timer begins its time anew, so the diagram is changed 350 ms after
        // the last key, not after the first.
        connect(m_edit, &QTextEdit::textChanged, this, [this] { m_pause.start(); });
        m_edit->run = [this](ULONG command) { runIn(documentOf(m_group.get()), command); };
        // Undoing, writing in the shapes and deleting the diagram tell nobody outside of the document.
        auto *watch = new QTimer(this);
        connect(watch, &QTimer::timeout, this, [this] { refresh(); });
        watch->start(Interval);
        saveByKeys(this, [this] { return documentOf(m_group.get()); });
    }
    // Words typed just before closing are still written. The editor exists at this point, since
    // child widgets are deleted later, by the base class.
    ~KxDiagramTextDlg() override { storeNow(); }
    GroupShape *group() const { return m_group.get(); }

private:
    // The document is asked for first, because the second part needs a group to call.
    bool isAlive() const { return documentOf(m_group.get()) && m_group.get()->hasSmartArt(); }

    /// Work went on with something else in the window.
    bool isLeft() const
    {
        // While this window itself is the active one, the answer is no, whatever is selected.
        // Choosing a shape inside the diagram does not count as leaving it either.
        const QWidget *window = parentWidget() ? parentWidget()->window() : nullptr;
        const QList<AbstractShape *> shapes = selection::shapes();
        return window && QApplication::activeWindow() == window
            && std::none_of(shapes.begin(), shapes.end(), [this](AbstractShape *shape) { return diagramAround(shape) == m_group.get(); });
    }

    /// What was typed since the last pause.
    void storeNow()
    {
        // A running pause means that there are words which the diagram does not have yet.
        if (!m_pause.isActive())
            return;
        // Stopped first, as the refresh() at the end of store() does nothing while the pause runs.
        m_pause.stop();
        store();
    }
    void store()
    {
        if (!isAlive())
            return;
        const std::vector<OutlineLine> lines = m_edit->lines();
        diagrams::change(m_group.get(), "Diagram Text", [&](Diagram &diagram) {
            const std::vector<OutlineLine> before = diagram.model.outline();
            // Null when nothing differs; after a change the result is empty but not null.
            if (before == lines)
                return QString();
            // A point counts as cut when it had words and no line with its id has any now.
            // Emptying a line is therefore a cut as well.
            const bool isCut = std::any_of(before.begin(), before.end(), [&lines](const OutlineLine &old) {
                return !old.text.isEmpty() && std::none_of(lines.begin(), lines.end(), [&old](const OutlineLine &line) { return line.id == old.id && !line.text.isEmpty(); });
            });
            // Read from the shapes before setOutline() changes the model. It replaces m_beforeCut
            // only afterwards, so this call still gets the diagram from before the previous cut,
            // and a later paste gets this one.
            std::unique_ptr<Diagram> whole = isCut ? std::make_unique<Diagram>(m_group.get()) : nullptr;
            diagram.setOutline(lines, m_beforeCut.get());
            if (whole)
                m_beforeCut = std::move(whole);
            return QStringLiteral("");
        });
        // Forces refresh() to read the outline again, which gives new lines the ids of their
        // points.
        m_digest.clear();
        refresh();
    }
    void refresh()
    {
        if (!isAlive() || isLeft()) {
            close();
            return;
        }
        // The diagram is behind the editor now, and reading it would overwrite what is being
        // typed.
        if (m_pause.isActive())
            return;
        // Comparing digests spares reading the whole diagram five times a second when nothing has
        // changed.
        const QString digest = dml::contentDigest(m_group.get());
        if (digest == m_digest)
            return;
        m_digest = digest;
        const Diagram diagram(m_group.get());
        const std::vector<OutlineLine> lines = diagram.model.outline();
        const QStringList hidden = diagram.model.hidden();
        std::vector<OutlineLine> shown = m_edit->lines();
        // Ids are left out of the comparison. If just they differ, setIds() suffices and leaves
        // cursor and selection alone, where setLines() would rebuild the text under the person
        // writing.
        const bool isSame = lines.size() == shown.size() && std::equal(lines.begin(), lines.end(), shown.begin(),
            [](const OutlineLine &a, const OutlineLine &b) { return a.level == b.level && a.text == b.text; });
        if (isSame)
            m_edit->setIds(lines);
        else
            m_edit->setLines(lines);
        m_edit->setHidden(hidden);
        m_hiddenHint->setVisible(!hidden.empty());
    }
    const ObjectRef<GroupShape> m_group;
    OutlineEdit *m_edit;
    QLabel *m_hiddenHint;
    QTimer m_pause;
    std::unique_ptr<Diagram> m_beforeCut; ///< what was cut is pasted later
    QString m_digest; ///< of the shapes as they were when the lines were read
    // The last member, so it is destroyed first and cannot call storeNow() when the others are
    // gone.
    const TypingPlace m_typing { [this] { storeNow(); } };
};

}

/// People want to see how it changes: at its right side, else at its left one, and on it where neither has room.
static QPoint placeBeside(const QRect &diagram, const QSize &size)
{
    const int gap = qRound(KQIVStyle::dpiScaled(16));
    const QRect screen = KPopupWidget::getAvailScreenRect(diagram.center());
    // The last x at which the whole window still fits; QRect::right() is the last pixel inside,
    // hence the 1.
    const int right = diagram.right() + gap, left = diagram.left() - gap - size.width(), last = screen.right() + 1 - size.width();
    // On a screen from 0 to 1919 with a width of 260 and a gap of 16, last is 1660. A diagram from
    // 600 to 1000 puts the window at 1016, one from 600 to 1800 at 324, and one from 100 to 1800
    // at 1660, over the diagram.
    const int x = right <= last || left < screen.left() ? std::min(right, last) : left;
    // Level with the top of the diagram, moved up if the bottom would not fit. The top of the
    // screen wins when the window is taller than the screen.
    return { x, std::max(screen.top(), std::min(diagram.top(), screen.bottom() + 1 - size.height())) };
}

void registerDiagramTexts()
{
    diagrams::Windows windows;
    windows.editTexts = [](GroupShape *group) {
        // Shared by all calls, so there is one such window at a time.
        static QPointer<KxDiagramTextDlg> shown;
        if (shown && shown->group() != group)
            shown->close();
        // A closed window is deleted a little later, so the pointer may still be set; being hidden
        // is what tells that it is done with.
        if (!shown || !shown->isVisible()) {
            QWidget *window = KxApplication::currentMainWindow();
            shown = new KxDiagramTextDlg(window, group);
            // Shown before it is placed, since frameGeometry() includes the title bar and borders
            // only once the window has them.
            shown->show();
            AbstractVisual *diagram = group->getActiveVisual();
            const QWidget *view = window ? static_cast<KxMainWindow *>(window)->currentView() : nullptr;
            // Without a view of the diagram there is nothing to stand beside, and the window stays
            // where it was opened.
            if (diagram && view) {
                const QRect place = diagram->calcTransFromCurrent2Device().mapRect(diagram->rect()).toAlignedRect();
                shown->move(placeBeside({ view->mapToGlobal(place.topLeft()), place.size() }, shown->frameGeometry().size()));
            }
        }
        shown->show();
        shown->raise();
        shown->activateWindow();
    };
    diagrams::setWindows(windows);
}
