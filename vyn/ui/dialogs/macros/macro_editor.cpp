/*
 * Edits the macros of one source, runs them and keeps what isn't saved yet. open() reuses a
 * visible editor of the same place or makes a new one. Typing starts the timer m_pause, whose end
 * calls keep(): it writes a backup file for macros of the user, and puts those of presentations
 * into s_typed and the macro store. restore() brings such text back in the next editor. save()
 * writes to the store and drops the backup, run() saves before it runs, and an accepted close
 * drops the backup, too.
 */
#include "vyn/ui/dialogs/macros/macro_editor.h"

#include "core/app/dialog/message_box.h"
#include "core/app/style/style.h"
#include "core/base/files.h"
#include "core/runtime/dirs.h"
#include "core/runtime/name_list.h"
#include "vyn/automation/macros/macro_store.h"

#include <QApplication>
#include <QCloseEvent>
#include <QCryptographicHash>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QFontDatabase>
#include <QHash>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRegularExpression>
#include <QShortcut>
#include <QSplitter>
#include <QTextBlock>
#include <QVBoxLayout>

/// Names may hold blank letters, and the editor alone takes some numbers that are no letters for the end of a line.
static bool isSeen(QChar c)
{
    // These count as letters or symbols in Unicode, so the test of the category alone would let
    // them pass.
    static const QString blanks = QStringLiteral("\u115F\u1160\u2800\u3164\uFFA0");
    constexpr ushort FirstOfNone = 0xFDD0, LastOfNone = 0xFDEF;
    return c.category() != QChar::Other_Format && !blanks.contains(c) && (c.unicode() < FirstOfNone || c.unicode() > LastOfNone);
}

/// People look here at what a stranger's macros do. Signs that nobody sees, or that turn or end a line, would pass code for remarks and remarks
/// for code. Long lines fold for the same reason: blanks would push the rest out of sight.
static QString withSeenSigns(const QString &text)
{
    QString seen;
    for (const QChar c : text)
        seen += isSeen(c) ? QString(c) : QStringLiteral("\\u%1").arg(c.unicode(), 4, 16, QLatin1Char('0'));
    return seen;
}

KxMacroEditor::KxMacroEditor(QWidget *parent, const MacroSource &source, const QString &macro)
    : QDialog(parent)
    , m_source(source)
    , m_first(source.text)
    , m_text(new QPlainTextEdit(withSeenSigns(source.text), this))
    , m_printed(new QPlainTextEdit(this))
    , m_message(new QLabel(this))
{
    setWindowTitle(tr("Macros of “%1”").arg(source.title()));
    setAttribute(Qt::WA_DeleteOnClose);
    for (QPlainTextEdit *one : { m_text, m_printed })
        one->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
    // eventFilter() sees the keys first and gives new lines their indent.
    m_text->installEventFilter(this);
    m_printed->setReadOnly(true);
    m_printed->hide();
    m_text->setTabStopDistance(4 * m_text->fontMetrics().horizontalAdvance(QLatin1Char(' ')));
    m_message->setWordWrap(true);
    auto *run = new QPushButton(tr("&Run"), this), *save = new QPushButton(tr("&Save"), this), *close = new QPushButton(tr("&Close"), this);
    run->setToolTip(tr("Runs the macro around the cursor (F5)"));
    auto *buttons = new QHBoxLayout;
    buttons->addWidget(m_message, 1);
    for (QPushButton *button : { run, save, close }) {
        // Otherwise Enter could press one of the buttons of the dialog.
        button->setAutoDefault(false);
        buttons->addWidget(button);
    }
    auto *column = new QVBoxLayout(this);
    auto *texts = new QSplitter(Qt::Vertical, this);
    texts->addWidget(m_text);
    texts->addWidget(m_printed);
    texts->setStretchFactor(0, 3);
    texts->setStretchFactor(1, 1);
    texts->setChildrenCollapsible(false);
    column->addWidget(texts, 1);
    column->addLayout(buttons);
    resize(qRound(KQIVStyle::dpiScaled(640)), qRound(KQIVStyle::dpiScaled(480)));
    connect(run, &QPushButton::clicked, this, &KxMacroEditor::run);
    connect(save, &QPushButton::clicked, this, &KxMacroEditor::save);
    connect(close, &QPushButton::clicked, this, &QWidget::close);
    connect(new QShortcut(QKeySequence(Qt::Key_F5), this), &QShortcut::activated, this, &KxMacroEditor::run);
    connect(new QShortcut(QKeySequence::Save, this), &QShortcut::activated, this, &KxMacroEditor::save);
    // A mark shows a line of the text as it ran; after a change it could point at the wrong one.
    connect(m_text, &QPlainTextEdit::textChanged, this, [this] { mark(0); });

    constexpr int Pause = 2000;
    m_pause.setSingleShot(true);
    m_pause.setInterval(Pause);
    connect(&m_pause, &QTimer::timeout, this, &KxMacroEditor::keep);
    // Before the timer is connected, so text that comes from a backup isn't at once written there
    // again. goTo() comes after, so a function that it adds is kept like typed text.
    restore();
    connect(m_text, &QPlainTextEdit::textChanged, this, [this] {
        // A running timer isn't started anew. Steady typing is thus kept about every two seconds,
        // instead of not until people stop.
        if (!m_pause.isActive())
            m_pause.start();
    });
    goTo(macro);
}

// A closed editor is deleted a little later and may still be among the widgets, hence the test for
// visible.
KxMacroEditor *KxMacroEditor::find(const MacroSource &source)
{
    for (QWidget *widget : QApplication::topLevelWidgets()) {
        auto *editor = qobject_cast<KxMacroEditor *>(widget);
        if (editor && editor->isVisible() && editor->m_source.isSamePlace(source))
            return editor;
    }
    return nullptr;
}

void KxMacroEditor::open(QWidget *parent, const MacroSource &source, const QString &macro)
{
    KxMacroEditor *editor = find(source);
    // An editor with changes stays open with its own text. One without them closes without asking,
    // and a new one shows the newer text.
    if (editor && !editor->m_text->document()->isModified() && editor->m_source.text != source.text) { // it was written elsewhere since
        editor->close();
        editor = nullptr;
    }
    if (editor) {
        editor->takeRecorded();
        editor->goTo(macro);
    } else {
        editor = new KxMacroEditor(parent, source, macro);
    }
    editor->show();
    editor->raise();
    editor->activateWindow();
}

void KxMacroEditor::goTo(const QString &macro)
{
    // Of several with one name the last one runs. A stranger may have a harmless one stand first.
    const QRegularExpression beginning(QStringLiteral("^\\w+\\s+%1(?![\\w$])").arg(QRegularExpression::escape(macro)), QRegularExpression::UseUnicodePropertiesOption);
    // The name must end where the match does: "function tidy" is found for "tidy", but "function
    // tidyAll" and "function tidy$" are not.
    QTextCursor cursor = m_text->document()->find(beginning);
    for (QTextCursor next = cursor; !macro.isEmpty() && !next.isNull(); next = m_text->document()->find(beginning, next))
        cursor = next;
    // A name that isn't found gets an empty function at the end of the text; without a name
    // nothing is added.
    if (cursor.isNull() && !macro.isEmpty()) {
        cursor = m_text->textCursor();
        cursor.movePosition(QTextCursor::End);
        cursor.insertText(QStringLiteral("%1function %2()\n{\n    const deck = Application.ActivePresentation;\n    ")
                              .arg(QLatin1String(m_text->document()->isEmpty() ? "" : "\n"), macro));
        // Noted before the closing brace is inserted, so that the caret ends up inside the body.
        const int caret = cursor.position();
        cursor.insertText(QStringLiteral("\n}\n"));
        cursor.setPosition(caret);
    }
    if (!cursor.isNull()) {
        // Drops the selection that the search left, so that typing doesn't replace the name.
        cursor.setPosition(cursor.position());
        m_text->setTextCursor(cursor);
    }
}

static QString backupFolder()
{
    return zrt::dirs::backup() + QLatin1String("/macros");
}

// The hash makes a file name of fixed length without slashes from any path, and the same path
// finds its backup again after a restart.
static QString backupOf(const MacroSource &source)
{
    return QStringLiteral("%1/%2.js").arg(backupFolder(), QString::fromLatin1(QCryptographicHash::hash(source.path.toUtf8(), QCryptographicHash::Sha1).toHex()));
}

/// Texts of presentations that are being typed, by presentation and page. Their backups lie in that of the presentation: another one of
/// the same name must not get them.
struct Typed {
    QString text, first; ///< first: that of its editor, which may be gone with its window
};
// Belongs to no editor, so the text outlasts the window in which it was typed, but not the
// program.
static QHash<QString, Typed> s_typed;

// The store is told only when there was an entry to remove; the empty text tells it that nothing
// is unsaved now.
static void dropUnsaved(const MacroSource &source)
{
    if (source.kind == MacroSource::OfUser)
        QFile::remove(backupOf(source));
    else if (s_typed.remove(source.presentation + source.page))
        KMacroStore::instance().setUnsaved(source, {});
}

// Looks just for backup files, those of the user's macros; texts in s_typed don't count. A folder
// that doesn't exist counts as empty.
bool KxMacroEditor::hasUnsaved()
{
    return !QDir(backupFolder()).isEmpty();
}

QString KxMacroEditor::unsavedText(const MacroSource &source)
{
    QFile file(backupOf(source));
    const QString kept = source.kind != MacroSource::OfUser ? s_typed.value(source.presentation + source.page).text
        : openToRead(file)                                  ? QString::fromUtf8(file.readAll())
                                                            : QString();
    // A backup equal to the saved text is worth nothing, so empty means "nothing to restore" to
    // restore() and openUnsaved().
    return kept == source.text ? QString() : kept;
}

void KxMacroEditor::openUnsaved(QWidget *window)
{
    if (!hasUnsaved())
        return;
    QVector<MacroSource> sources = KMacroStore::instance().sources(true);
    const MacroSource first = KMacroStore::usualFile();
    // The usual file may be absent from the sources, and its backup would then be passed over.
    if (std::none_of(sources.begin(), sources.end(), [&first](const MacroSource &source) { return source.path == first.path; }))
        sources.append(first);
    for (const MacroSource &source : qAsConst(sources)) {
        if (source.kind == MacroSource::OfUser && !unsavedText(source).isEmpty())
            open(window, source, {});
    }
}

void KxMacroEditor::restore()
{
    const QString kept = unsavedText(m_source);
    if (kept.isEmpty())
        return;
    // The kept text grew out of what the earlier editor began with, and save() has to name that
    // beginning, not the one of this editor.
    if (m_source.kind != MacroSource::OfUser)
        m_first = s_typed.value(m_source.presentation + m_source.page).first;
    // Inserting, unlike setPlainText(), also leaves the document modified, so closing asks and
    // keep() doesn't drop the backup.
    QTextCursor all(m_text->document());
    all.select(QTextCursor::Document);
    all.insertText(kept); // Ctrl+Z leads back to what was saved
    m_message->setText(tr("Here is what wasn't saved the last time."));
}

void KxMacroEditor::keep()
{
    const QString text = m_text->toPlainText();
    // True after saving, and also when undo has led back to the saved text: a backup would then be
    // out of date.
    if (!m_text->document()->isModified())
        return dropUnsaved(m_source);
    if (m_source.kind == MacroSource::OfUser) {
        if (QDir().mkpath(backupFolder()))
            writeWholeFile(backupOf(m_source), text.toUtf8());
        return;
    }
    s_typed[m_source.presentation + m_source.page] = { text, m_first };
    KMacroStore::instance().setUnsaved(m_source, text);
}

void KxMacroEditor::mark(int line)
{
    QList<QTextEdit::ExtraSelection> marks;
    const QTextBlock block = m_text->document()->findBlockByNumber(line - 1);
    if (line > 0 && block.isValid()) {
        QTextEdit::ExtraSelection mark;
        mark.cursor = QTextCursor(block);
        mark.format.setBackground(QColor(255, 214, 214));
        mark.format.setProperty(QTextFormat::FullWidthSelection, true);
        marks.append(mark);
        m_text->setTextCursor(mark.cursor);
    }
    m_text->setExtraSelections(marks);
}

// Takes over what was appended to the user's file since it was read. If the known text is "a" and
// the file now holds "ab", "b" goes to the end of the editor, behind any typing. A file that
// changed in another way is left alone, since its new part can't be told apart.
void KxMacroEditor::takeRecorded()
{
    QFile file(m_source.path);
    if (m_source.kind != MacroSource::OfUser || !openToRead(file))
        return;
    const QString now = QString::fromUtf8(file.readAll());
    if (now == m_source.text || !now.startsWith(m_source.text))
        return;
    QTextCursor end(m_text->document());
    end.movePosition(QTextCursor::End);
    end.insertText(withSeenSigns(now.mid(m_source.text.size())));
    m_source.text = now;
}

bool KxMacroEditor::save()
{
    // First, or writing the editor's text would wipe out what was appended to the file meanwhile.
    takeRecorded();
    const QString text = m_text->toPlainText();
    MacroSource known = m_source;
    // The store gets the text that the editing began with, next to the new one.
    known.text = m_first;
    // On failure the document stays modified and its backup stays, so nothing typed is lost.
    if (FAILED(KMacroStore::instance().write(known, text))) {
        zMessageBox(this, withNames(tr("The macros can't be saved in “%1”."), { m_source.title() }), {}, BoxWarning);
        return false;
    }
    m_source.text = text;
    m_text->document()->setModified(false);
    // The document counts as unmodified now, so keep() drops the backup instead of writing one.
    keep();
    m_message->setText(tr("Saved"));
    return true;
}

void KxMacroEditor::run()
{
    // The one that begins last before the caret.
    static const QRegularExpression function(QStringLiteral("^function\\s+([\\p{L}_$][\\p{L}\\p{N}_$]*)"));
    QString macro;
    // Goes up line by line from the caret. The word "function" must stand at the very start of a
    // line, so indented functions inside a macro are passed over in favour of the one around them.
    for (QTextBlock block = m_text->textCursor().block(); macro.isEmpty() && block.isValid(); block = block.previous())
        macro = function.match(block.text()).captured(1);
    if (macro.isEmpty()) {
        m_message->setText(tr("Put the cursor into a macro first."));
        return;
    }
    // Without a successful save nothing runs, so what runs is what the editor shows.
    if (m_text->document()->isModified() && !save())
        return;
    QString problem;
    KMacroStore &store = KMacroStore::instance();
    store.run(m_source, macro, nullptr, nullptr, &problem);
    const QString printed = store.engine() ? store.engine()->takePrinted() : QString();
    m_message->setText(problem.isEmpty() ? withNames(tr("“%1” has run"), { macro }) : problem);
    m_printed->setPlainText(printed);
    m_printed->setVisible(!printed.isEmpty());
    // A problem that begins with the title and a line is cut down to that line: for the title
    // "Deck", "Deck:12: x is not defined" leaves "12". Text without a number there, or no problem
    // at all, gives 0 and clears the mark.
    mark(problem.mid(m_source.title().size() + 1).section(QLatin1Char(':'), 0, 0).toInt());
}

// Cancel and a failed save both keep the window open.
bool KxMacroEditor::mayClose()
{
    if (!m_text->document()->isModified())
        return true;
    const int chosen = zMessageBox(this, withNames(tr("Save the changes of “%1”?"), { m_source.title() }), {}, BoxYesNoCancel | BoxQuestion);
    return chosen == AnswerNo || (chosen == AnswerYes && save());
}

bool KxMacroEditor::eventFilter(QObject *object, QEvent *event)
{
    const auto *key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent *>(event) : nullptr;
    // Only plain Enter is handled here, that of the keypad included; with Shift or Ctrl it goes
    // the usual way.
    if (!key || (key->key() != Qt::Key_Return && key->key() != Qt::Key_Enter) || key->modifiers() & ~Qt::KeypadModifier)
        return QDialog::eventFilter(object, event);
    QTextCursor cursor = m_text->textCursor();
    // Just the part before the caret counts, so Enter in the middle of the indent doesn't copy
    // more than stands to its left.
    const QString line = cursor.block().text().left(cursor.positionInBlock());
    int blanks = 0;
    while (blanks < line.size() && line[blanks].isSpace())
        ++blanks;
    // After "    if (x) {" the new line begins with eight blanks: the four of this line and four
    // for the brace.
    cursor.insertText(QLatin1Char('\n') + line.left(blanks) + QLatin1String(line.trimmed().endsWith(QLatin1Char('{')) ? "    " : ""));
    m_text->setTextCursor(cursor);
    // Taken, or the editor would add a line break of its own.
    return true;
}

// Doesn't call QDialog::closeEvent(), which would call reject() and so come back to close().
void KxMacroEditor::closeEvent(QCloseEvent *event)
{
    event->setAccepted(mayClose());
    if (event->isAccepted()) {
        // The timer must stop before the backup goes. After "No" the document is still modified,
        // and a late timeout would keep the text that people just gave up.
        m_pause.stop();
        dropUnsaved(m_source);
    }
}

void KxMacroEditor::reject()
{
    // QDialog::reject() would merely hide the window, past closeEvent() and its question.
    close(); // Escape asks, too
}
