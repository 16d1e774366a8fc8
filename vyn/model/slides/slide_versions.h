#pragma once
// People write on copies of one presentation and bring slides back. Links and custom shows know slides by their numbers, so they follow a
// slide to its newer version. A link whose slide isn't here waits for it under a number of its own: "16777215,0,258,Title".
#include "core/base/unknown.h"

#include <QHash>
#include <QList>
#include <QString>

struct IPresentation;
struct ISlide;

/// What a slide is known by in other versions of its presentation.
struct SlideMark {
    int number = 0;
    QString mark; ///< what it is known by, such as markOfSlide; empty: nobody knows it
    QString copied {}; ///< its markOfCopy, as people correct its words between two copies; not in files
};
/// Of the slide that a link leads to or waits for.
SlideMark markOfPlace(IPresentation *presentation, const QString &place);
/// By what nobody can guess: a presentation's origin and the number that its slide has there, mixed with a secret of this user. Links of strangers know
/// slides only by that, or they would find people's own, whatever those are called.
SlideMark markOfGuest(const QString &origin, int number);
/// The same for a slide that is copied into another presentation. People's own are known by it as long as they are open.
SlideMark markOfCopy(IPresentation *source, IPresentation *target, int number);
/// The copy goes on being known by it. Strangers' are in files, too, which tell nobody where it came from.
void setCopied(ISlide *copy, const SlideMark &there, bool isOfStrangers);
/// While one lives, nobody changes slides: what tells each from the others is worked out once, however many links lead there.
class KeptSlideMarks {
public:
    using Marks = QHash<ISlide *, QString>;
    KeptSlideMarks();
    /// For work in several turns, which keeps them itself.
    explicit KeptSlideMarks(Marks *known);
    ~KeptSlideMarks();
    KeptSlideMarks(const KeptSlideMarks &) = delete;

private:
    Marks m_marks;
    Marks *const m_outer;
};
/// "slide:258,Title": how files name it where it isn't. Programs that don't know this keep it as an address that leads nowhere.
QString awaitedAddress(const SlideMark &slide);
/// Without a mark for any other address.
SlideMark markOfAddress(const QString &address);
/// The number of the slide that both presentations share, else of the only one like it; 0 when there is none.
int slideHere(IPresentation *presentation, const SlideMark &slide);
/// Where a link to this slide of another presentation leads here: to the slide that both share, else to the only one like it, else it
/// waits. Empty without a mark.
QString placeHere(IPresentation *presentation, const SlideMark &slide);
/// The slide that comes in next, as a copy of this one, gets the number that links wait with, if any do. guest: what links of strangers know it by.
/// taken: ids of others that come along.
void takeAwaitedNumber(IPresentation *presentation, ISlide *coming, const SlideMark &guest, const QList<int> &taken = {});
/// A stranger's template waits for none that people bring into their talk.
void forgetAwaited(IPresentation *presentation);

/// Slides came in from another presentation: each is the newer version of one here that is like it. copies: their numbers, by those there.
void noteNewerVersions(IPresentation *presentation, const QHash<int, int> &copies);
/// Links and shows that lead to it lead to its newer version from now on, or wait. isCut: it comes back itself.
HRESULT deleteSlide(ISlide *slide, bool isCut = false);
