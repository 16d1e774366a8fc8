/*
 * Stores the comments of a slide as property records, each date packed into two ints, and signs
 * them for an author. KComments gives each new comment its slide, through which the comment
 * reaches the presentation's authors for what it doesn't hold itself. A comment from Add() has no
 * author, number or date until signComment() or the setters give it some. The list is property 0
 * of KComments, so initAtom() has to come before the other calls.
 */
#include "vyn/model/records/comments.h"

#include "core/base/ptr.h"
#include "core/base/strings.h"
#include "core/runtime/services.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/records/comment_authors.h"
#include "vyn/model/records/hand_out.h"
#include "vyn/model/slides/slide_base.h"

#include <QDateTime>
#include <cmath>

using zbase::tv_stdptr;

// In the order of KComment::Property, whose values are the places here; the two have to change
// together.
static constexpr KPropertyEntry kComment[] = { { 0xE0000000, 0 }, { 0xE0000001, 0 }, { 0xF0000002, 0 },
    { 0xE0000003, 0 }, { 0xE0000004, 0 }, { 0xF0000005, 0 }, { 0xF0000006, 0 }, { 0xE0000007, 0 }, { 0xE0000008, 0 } };
static constexpr KPropertySchema kCommentSchema = makeSchema(kComment);
static constexpr KPropertyEntry kComments[] = { { 0xA0000000, 0 } };
static constexpr KPropertySchema kCommentsSchema = makeSchema(kComments);

KComment::KComment(ISlideBase *slide)
    : KDTDAtom(kCommentSchema)
    , m_slide(slide)
{
}

// --- Date. Two words hold it: year, month, day of the week and day; hour, minute, second and millisecond.

constexpr int DayMilliseconds = 24 * 60 * 60 * 1000;

double KComment::Now()
{
    const QDateTime now = QDateTime::currentDateTime();
    // A Julian day begins at noon: 18:00 adds 0.25 to the number of the day, 06:00 takes 0.25
    // away.
    const int sinceNoon = now.time().msecsSinceStartOfDay() - DayMilliseconds / 2;
    return static_cast<double>(now.date().toJulianDay()) + static_cast<double>(sinceNoon) / DayMilliseconds;
}

HRESULT KComment::SetJulianDate(double value)
{
    // Half a day more finds the calendar day. 2451545.25 gives 2451545 and 21600000 milliseconds
    // after noon, which is 18:00 on 1 January 2000; 2451544.5 gives the same day and 43200000
    // before noon, its first midnight. UTC below has no clock changes that could shift the hours.
    const double day = std::floor(value + 0.5);
    const double sinceNoon = std::floor((value - day) * DayMilliseconds + 0.5);
    // Rounding may reach the next midnight.
    const QDateTime moment = QDateTime(QDate::fromJulianDay(static_cast<qint64>(day)), QTime(12, 0), Qt::UTC)
                                 .addMSecs(static_cast<qint64>(sinceNoon));
    const QDate date = moment.date();
    const QTime time = moment.time();
    return SetDate(date.year(), date.month(), date.dayOfWeek(), date.day(), time.hour(), time.minute(), time.second(),
        time.msec());
}

HRESULT KComment::SetDate(
    int year, int month, int dayOfWeek, int day, int hour, int minute, int second, int millisecond)
{
    const auto within = [](int value, int low, int high) { return value >= low && value <= high; };
    // The limits keep each value within its bits, and a year up to 0x7FFF leaves the sign bit
    // alone.
    if (!within(year, 1, 0x7FFF) || !within(month, 1, 12) || !within(dayOfWeek, 1, 7) || !within(day, 1, 31)
        || !within(hour, 0, 24) || !within(minute, 0, 59) || !within(second, 0, 59) || !within(millisecond, 0, 999))
        return E_INVALIDARG;
    // Tuesday, 5 March 2024 becomes 0x07E83205 and 14:30:45.250 becomes 0x0E1EB4FA: milliseconds
    // take the lowest 10 bits, seconds the 6 above them.
    setIntProperty(Date, year << 16 | month << 12 | dayOfWeek << 8 | day);
    return setIntProperty(Time, hour << 24 | minute << 16 | second << 10 | millisecond);
}

HRESULT KComment::GetDate(
    int *year, int *month, int *dayOfWeek, int *day, int *hour, int *minute, int *second, int *millisecond)
{
    // SetDate() lets no date be 0, since month and day begin at 1, so 0 means that there is none.
    const int date = intProperty(Date), time = intProperty(Time);
    // Midnight is a time too.
    if (!date)
        return E_FAIL;
    const struct {
        int *target;
        int value;
    } parts[] = { { year, date >> 16 }, { month, date >> 12 & 0xF }, { dayOfWeek, date >> 8 & 0xF },
        { day, date & 0xFF }, { hour, time >> 24 }, { minute, time >> 16 & 0xFF }, { second, time >> 10 & 0x3F },
        { millisecond, time & 0x3FF } };
    for (const auto &part : parts) {
        if (part.target)
            *part.target = part.value;
    }
    return S_OK;
}

// --- Place and author

HRESULT KComment::GetPosition(int *x, int *y)
{
    if (x)
        *x = intProperty(X);
    if (y)
        *y = intProperty(Y);
    return S_OK;
}

HRESULT KComment::SetPosition(int x, int y)
{
    setIntProperty(X, x);
    return setIntProperty(Y, y);
}

bool KComment::findAuthor(ICommentAuthor **out) const
{
    IPresentation *presentation = m_slide ? m_slide->getPresentation() : nullptr;
    tv_stdptr<ICommentAuthors> authors;
    return presentation && SUCCEEDED(presentation->getCommentAuthors(authors.put()))
        && SUCCEEDED(authors->FindById(intProperty(AuthorId), out));
}

const WCHAR *KComment::GetAuthorName()
{
    tv_stdptr<ICommentAuthor> author;
    // What the comment holds goes before what the list of authors says; signComment() fills it in,
    // so the name is there even without the list.
    if (textProperty(Name))
        return textProperty(Name);
    return findAuthor(author.put()) ? author->GetName() : nullptr;
}

const WCHAR *KComment::GetAuthorInitials()
{
    tv_stdptr<ICommentAuthor> author;
    if (textProperty(Initials))
        return textProperty(Initials);
    return findAuthor(author.put()) ? author->GetInitials() : nullptr;
}

int KComment::GetAuthorColorIndex()
{
    tv_stdptr<ICommentAuthor> author;
    // 0 is the answer for an unknown author too, so it doesn't tell whether there is one.
    return findAuthor(author.put()) ? author->GetColorIndex() : 0;
}

// --- The list

KComments::KComments(ISlideBase *slide)
    : KDTDAtom(kCommentsSchema)
    , m_slide(slide)
{
}

HRESULT KComments::initAtom()
{
    tv_stdptr<Comments> list;
    const HRESULT hr = zav::createAtom(this, list.put());
    return FAILED(hr) ? hr : setObjectProperty(0, list.get());
}

HRESULT KComments::Item(int index, IComment **out)
{
    // A missing comment counts as a wrong index here, hence not the default of handOut().
    return handOut(comments()->at(index), out, E_INVALIDARG);
}

HRESULT KComments::Add(IComment **out)
{
    if (!out)
        return E_INVALIDARG;
    KComment *comment = nullptr;
    const HRESULT hr = zav::createAtom(this, &comment, m_slide);
    if (FAILED(hr))
        return hr;
    comments()->append(comment);
    *out = comment;
    return S_OK;
}

HRESULT KComments::Remove(IComment *comment)
{
    if (!comment)
        return E_INVALIDARG;
    const int index = IndexOf(comment);
    if (index < 0)
        return E_NOINTERFACE;
    // The author's last number isn't lowered, so signComment() doesn't give the number of this one
    // again.
    comments()->removeAt(index);
    return S_OK;
}

int KComments::IndexOf(IComment *comment)
{
    return comments()->indexOf(comment);
}

// Each author counts his comments.
HRESULT signComment(IComment *comment, ICommentAuthors *authors, QString name, QString initials)
{
    // The user's own initials are asked for only when the name is his as well. Others without
    // initials, or a user whose own can't be had, get the first letter of the name.
    if (name.isEmpty()) {
        zbase::tv_stdptr<IKUserInformation> user;
        zbase::tv_bstr own;
        name = getCurrentUserName();
        if (initials.isEmpty() && SUCCEEDED(_zav_GetUserInformation(user.put()))
            && SUCCEEDED(user->GetUserInitials(own.put())))
            initials = own.toQString();
    }
    if (initials.isEmpty())
        initials = name.left(1);
    const int id = authors->FindOrAdd(wstr(name), wstr(initials));
    zbase::tv_stdptr<ICommentAuthor> author;
    const HRESULT hr = authors->FindById(id, author.put());
    if (FAILED(hr))
        return hr;
    // The count goes up before the comment takes it: after a last number of 4, both have 5.
    author->SetLastIndex(author->GetLastIndex() + 1);
    comment->SetAuthorId(id);
    comment->SetAuthorName(wstr(name));
    comment->SetAuthorInitials(wstr(initials));
    comment->SetIndex(author->GetLastIndex());
    return comment->SetJulianDate(comment->Now());
}
