#pragma once
#include <QString>

struct IPresentation;
struct ISlideBase;

// What designs, slides and shapes of others may still do in people's own talks.

/// Whether others may have made the designs that lie there. What this program keeps for people is theirs, and on sticks they have their own.
bool isPlaceOfStrangers(const QString &folder);
/// Whether what comes from there was made by others. source: null while it is read into the target.
bool isFromStrangers(IPresentation *source, IPresentation *target);

/// A layout or master came from another presentation, or with the template that people write in, within the caller's step. Its ornaments lie still
/// from then on, also pictures of strangers that change after a while. What nobody sees of a stranger's would end people's talk at a click, or play a film over it: it does
/// nothing any more.
void designArrived(ISlideBase *page, bool isOfStrangers);
