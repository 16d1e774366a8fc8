#pragma once
// Links that came with a template, or with slides and shapes from where files of others arrive. People take over what they see, not where it leads: such a
// link ends when they write into its words or exchange its picture.
struct IKActionSettingsImpl;
struct IPresentation;
class QString;

bool isGuestLink(IPresentation *presentation, const QString &address);

/// Where a click leads outside; empty for other actions, and for none.
QString clickedAddress(IKActionSettingsImpl *actions);
