#pragma once
#include "core/base/types.h"

#include <QStringList>

class KPresentation;
struct ISlideBase;
namespace drawing {
class AbstractShape;
}

// The macros that a presentation brings along: texts of JavaScript, each a part of its own in the file. One belongs to the
// whole presentation, and each page may have another one, which goes, comes back and is copied with it.

QString macrosOf(KPresentation *presentation);
QString macrosOf(ISlideBase *page);
/// Another one for each text, without reading it; empty for pages without macros.
QByteArray markOfMacros(ISlideBase *page);
/// Within the caller's step; an empty text removes them.
HRESULT setMacros(KPresentation *presentation, const QString &text);
HRESULT setMacros(ISlideBase *page, const QString &text);
/// The page came from another presentation, within the caller's step. What its macros do may lie on it: who trusts others with the same
/// text hasn't seen this one. Its copies here are known by the same mark, also when the file is opened again.
void markArrival(ISlideBase *page);
/// Empty for pages that were made here.
QString arrivalOf(ISlideBase *page);
QString arrivalOf(KPresentation *presentation);
/// All macros came with that file, of which people made a presentation of their own, within the caller's step.
void markTemplate(KPresentation *presentation, const QString &file);
/// People brought them in with a page, unlike those of a template, which came with all the rest.
bool cameWithPage(const QString &arrival);
/// The same, but not if an earlier version took it in: people have given such macros to their buttons since, and nothing tells to which.
bool isNewToButtons(const QString &arrival);
/// The name of that file; empty for other arrivals, and where somebody else wrote that name beside these macros.
QString templateOfArrival(const QString &arrival, const QString &macros);
/// The functions that begin at the left margin. Runs nothing.
QStringList macroNames(const QString &text);
QStringList macroNames(ISlideBase *page);
/// Those whose first line has a typing mistake: "functoin Report() {". They can't run, but must not seem lost.
QStringList mistypedMacroNames(const QString &text);
/// Whether these macros do the same in both texts, whatever became of others there. No, if in doubt.
bool areMacrosSame(const QStringList &macros, const QString &before, const QString &now);
/// How macros call a page: "Slide3", which it stays wherever it is moved, "SlideMaster2" and for its title layout
/// "TitleMaster2"; without a number for the first master. Empty for all other pages, which have no macros.
QString macroModuleOf(ISlideBase *page);

// Actions and controls find macros by their names. A stranger may have guessed those of the presentation into which people copy his: so
// only macros that come along on the same page are found by what comes from elsewhere as before.

/// What an action calls a macro from then on. People are asked before it runs. along: the macros that came with its page; the action may
/// lose them when it is copied to another page, or saved in a format that has none for pages.
QString guestMacro(const QString &macro, const QStringList &along);
/// With what that begins; empty for people's own. Files have it beside the name, by which other programs look for their macros.
QString guestMarkOf(const QString &macro);
bool isGuestMark(const QString &text);
/// Whatever it says, somebody has marked it.
QString knownGuestMark(const QString &text);
/// "Slide3.Next" when the macro that an action calls is one of its page: it follows wherever the page is copied. Empty for all others. A mark tells that
/// both came together: whoever looks for that name may find another one.
QString macroOfPage(ISlideBase *page, const QString &macro);
/// The same for actions in markup that the shape only keeps: of points that its diagram doesn't draw, or for other programs. They are read
/// later, when nobody knows any more where they come from. False where there is none.
bool markKeptMacros(drawing::AbstractShape *shape, const QStringList &along);
/// Which macro "ppaction://macro?name=Next" runs; empty for other actions.
QString macroOfAction(const QString &action);
/// The other way round: every name comes back as it was. What a guard looked at must be what the next opening reads.
QString actionOfMacro(const QString &macro);
/// The markup of a page without the marks of such actions: the same design may be known from elsewhere.
QByteArray withoutGuestMarks(QByteArray markup);
enum class GuestMacro {
    None, ///< people's own action
    WithPage, ///< it may run that of its page
    Guessed,
};
/// Takes that mark away.
GuestMacro takeGuestMark(QString *macro);
/// The same for a control, which runs the macro that bears its name.
void markGuestControl(drawing::AbstractShape *control, const QStringList &along);
QString guestMarkOf(const drawing::AbstractShape *control);
void setGuestMark(drawing::AbstractShape *control, const QString &mark);
/// Of its copy without the page, whose macros may have come from elsewhere.
QString guestMarkWithoutPage(const drawing::AbstractShape *control);
/// These have no other place for the mark.
QString nameInOldFormats(const drawing::AbstractShape *control);
/// What a click on the control runs; empty where no such macro is there.
QString macroOfControl(const drawing::AbstractShape *control);

/// The relationship types of all parts with macros, also those of other programs, which are kept and never run.
QStringList macroParts(KPresentation *presentation);
/// Within the caller's step.
HRESULT removeMacroPart(KPresentation *presentation, const QString &relationshipType);
/// Kinds of files without macros leave these parts out.
bool isMacroPart(const QString &relationshipType);
