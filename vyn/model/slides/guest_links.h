#pragma once
// Links that came with a template, or with slides and shapes from where files of others arrive; of presentations that lie there, only those that don't
// look like links. People take over what they see, not where it leads: such a link ends when they write into its words or exchange its picture. So do
// all other actions, such as the end of the show, once nothing is left of the old words: who corrects a menu keeps it. Files say which these are.
#include <QSet>
#include <QString>

#include <functional>

class AbstractModel;
namespace drawing {
class AbstractShape;
}
struct IKActionSettingImpl;
struct IKActionSettingsImpl;
struct IKPresClientData;
struct IPresentation;

bool isGuestLink(IPresentation *presentation, const QString &address);

/// People change a shape's words or picture: what others made of a click ends. Nothing is seen of it, so in whatever these sent, people's own may not lead to
/// them when nothing of the old ones is left. isAll: that is so. isButton: people see that it is one, and who translates it wants it to jump as before.
void endGuestActions(IPresentation *presentation, IKPresClientData *shape, bool isAll, bool isButton);
/// Whether it came with a slide or shape of others, perhaps to another computer.
bool hasGuestAction(IKActionSettingsImpl *actions);
/// Others made all actions of a presentation.
void markGuestActions(IPresentation *presentation);
/// People made these links themselves, though they came from where files of others arrive.
void trustLinksTo(IPresentation *presentation, const QSet<QString> &addresses);
/// Under which such a link is known that came with a mail or download.
QString markOfBox(const QString &address);

/// Whether anything leads to the web or a mail.
bool hasLinksOut(IPresentation *presentation);

/// Both of the shape itself, and those of its words. Members of groups have their own.
void visitActions(drawing::AbstractShape *shape, const std::function<void(IKActionSettingImpl *action, int way)> &visit);
QString addressOf(IKActionSettingImpl *action);
/// Where a click leads outside; empty for other actions, and for none.
QString clickedAddress(IKActionSettingsImpl *actions);
/// The same, or else where the pointer leads by itself.
QString anyAddress(IKActionSettingsImpl *actions);

/// Whether all words of a text that lead there look like a link. text: its frame.
bool isSeenLink(AbstractModel *text, const QString &address);
/// The same for those with these very actions, wherever they lead.
bool isSeenLink(AbstractModel *text, const IKActionSettingsImpl *actions);

/// Where words lead outside that don't look it, as no line is seen below them: nobody would notice that what they write there leads to others, too.
QSet<QString> unseenAddresses(IPresentation *presentation);
