#pragma once
#include <QSizeF>
#include <QString>

struct IPresentation;
struct ISlideBase;
namespace drawing {
class AbstractTextFrame;
}

// What designs, slides and shapes of others may still do in people's own talks.

/// Whether what comes from there was made by others. source: null while it is read into the target.
bool isFromStrangers(IPresentation *source, IPresentation *target);
/// The same of the presentation in which that text stands.
bool isFromStrangers(const drawing::AbstractTextFrame *text);

/// A layout or master came from another presentation, or with the template that people write in, within the caller's step. Its ornaments lie still
/// from then on. Strangers' bring looks, and buttons that go on, back, to slides that came from there or to the web: nothing else that they do
/// comes along. size: of the page that all this lay on, in twips, as it is fitted later; empty: the same.
void designArrived(ISlideBase *page, bool isOfStrangers, const QSizeF &size = {});
/// Shapes of strangers came onto a page: those from the first one on. On slides, too, only buttons that people see end the show or jump
/// to its ends. On masters and layouts they are part of a design.
void guestsArrived(ISlideBase *page, int first = 0, const QSizeF &size = {});
/// The same where nobody can tell whose they are: only linked objects that nobody sees lose a server, which other programs would ask.
void othersArrived(ISlideBase *page, int first = 0, const QSizeF &size = {});
