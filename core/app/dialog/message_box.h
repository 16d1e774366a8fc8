#pragma once
// Boxes, and how tests answer them.
#include <QStringList>
#include <QVariant>

#include <functional>

class QDialog;
class QWidget;

/// Which buttons, which sign, which button is the default: one of each may be joined.
enum KBoxFlag : uint32_t {
    BoxOk = 0,
    BoxOkCancel = 1,
    BoxAbortRetryIgnore = 2,
    BoxYesNoCancel = 3,
    BoxYesNo = 4,
    BoxRetryCancel = 5,
    BoxError = 0x10,
    BoxQuestion = 0x20,
    BoxWarning = 0x30,
    BoxInformation = 0x40,
    BoxSecondDefault = 0x100,
    BoxThirdDefault = 0x200,
    BoxUnexpected = 0x1000, ///< comes by itself: keys and clicks of its first moment were meant for what was there before
    BoxOfStranger = 0x2000, ///< a file of others wants something: no key or click counts until people had a quiet second to read
    BoxMayBeAlone = 0x4000, ///< programs may start without anybody: it closes after UnansweredTime
};
constexpr int UnansweredTime = 30000; ///< for dialogs that nobody may see, in milliseconds
enum KBoxAnswer { AnswerOk = 1, AnswerCancel, AnswerAbort, AnswerRetry, AnswerIgnore, AnswerYes, AnswerNo };

/// Asks and waits. No parent: the innermost dialog or the current main window. An empty caption is the program's name.
int zMessageBox(QWidget *parent, const QString &text, const QString &caption, uint32_t flags, const QStringList &buttonTexts = {});

/// Where new dialogs belong.
QWidget *dialogParent();

/// Runs a dialog until it closes; every modal dialog of the program goes through here.
int runModal(QDialog *dialog);

/// Who stands before this window decides nothing: dialogs over it close at once, with the harmless answer.
void askNobodyAt(QWidget *window);

/// Prepared answers: a list in the application's property "testAnswers", taken from the front.
/// Numbers and texts are the answer itself; a KDialogScript works in the open dialog as a user would.
using KDialogScript = std::function<void(QDialog *)>;
Q_DECLARE_METATYPE(KDialogScript)
void prepareTestAnswers(const QVariantList &answers);
/// The next answer; invalid when there is none or it is a script.
QVariant takeTestAnswer(const QString &what);
/// No person can answer: tests and programs without a display.
bool isUnattended();
