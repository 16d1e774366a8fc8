#pragma once
// Links that came with a template, or with slides and shapes from where files of others arrive; of presentations that lie there, only those that don't
// look like links. People take over what they see, not where it leads: such a link ends when they write into its words or exchange its picture.
#include <QSet>
#include <QString>

class AbstractModel;
struct IKActionSettingsImpl;
struct IPresentation;

bool isGuestLink(IPresentation *presentation, const QString &address);

/// Whether a link on a shape ends when people change its words or picture. Nothing is seen of it, so in whatever others sent, their own may not lead to
/// others when nothing of the old ones is left.
bool endsWithContent(IPresentation *presentation, const QString &address, bool isAll);
/// Under which such a link is known that came with a mail or download.
QString markOfBox(const QString &address);

/// Whether anything leads to the web or a mail.
bool hasLinksOut(IPresentation *presentation);

/// Where a click leads outside; empty for other actions, and for none.
QString clickedAddress(IKActionSettingsImpl *actions);
/// The same, or else where the pointer leads by itself.
QString anyAddress(IKActionSettingsImpl *actions);

/// Whether all words of a text that lead there look like a link. text: its frame.
bool isSeenLink(AbstractModel *text, const QString &address);

/// Where words lead outside that don't look it, as no line is seen below them: nobody would notice that what they write there leads to others, too.
QSet<QString> unseenAddresses(IPresentation *presentation);
