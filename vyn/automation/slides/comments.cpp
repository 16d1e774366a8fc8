/*
 * Gives automation clients the comments of a slide, as a collection and as single objects. Neither
 * keeps the collection itself: each call fetches it again from the slide through commentsOf(), and
 * a single object also holds its own record. Reading needs only that the slide still has comments
 * to offer, while changing or copying needs the record to be in the list still. Adding and
 * deleting go through changeComments(), which also notifies the view.
 */
#include "vyn/automation/slides/comments.h"

#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/runtime/services.h"
#include "vyn/api/interfaces/presentation_info.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/records/comment_authors.h"
#include "vyn/model/records/comment_numbers.h"
#include "vyn/model/slides/slide.h"
#include "vyn/view/painting/comment_markers.h"

#include <QDate>

using zbase::tv_stdptr;

/// What lies further out can't be stored.
static int twips(float points)
{
    // The bound keeps the rounded value well inside the range of int. 72 points become 1440 twips,
    // while 10 million points would be 200 million twips and are cut to 100 million.
    constexpr double Furthest = 1e8;
    return qRound(qBound(-Furthest, points * TwipsPerPoint, Furthest));
}

// Null when the page is not a slide or hands out no collection, so callers check before use.
static tv_stdptr<IComments> commentsOf(const PageRef &page)
{
    tv_stdptr<IComments> comments;
    if (auto *slide = page.as<ISlide>())
        slide->getComments(comments.put());
    return comments;
}

/// One undo step, after which the panes paint their markers anew.
template <class Change, class... Arguments>
static HRESULT changeComments(IKCoreObject *self, const PageRef &slide, const ApiMember &member, Change &&change, const Arguments &...arguments)
{
    const HRESULT hr = apiCall(self, slide.document(), member, change, arguments...);
    const auto host = zbase::queryInterface<IPresentationEventHost>(SUCCEEDED(hr) ? slide.document() : nullptr);
    if (host)
        host->FireEvent(PresentationEvent::ViewOptions, 0);
    return hr;
}

// ---- All ----

HRESULT createComments(IKCoreObject *parent, const PageRef &slide, vynoldapi::Comments **out)
{
    if (!out)
        return E_INVALIDARG;
    auto *object = zbase::KComObject<KVComments>::create();
    object->init(parent, slide);
    *out = object;
    return S_OK;
}

void KVComments::init(IKCoreObject *parent, const PageRef &slide)
{
    m_slide = slide;
    _Create(parent->GetApplication(), parent);
}

HRESULT KVComments::get_Count(int32_t *result)
{
    const tv_stdptr<IComments> comments = commentsOf(m_slide);
    return comments ? answer(result, comments->Count()) : E_FAIL;
}

// The new object gets this collection's parent as its own parent, not the collection.
HRESULT KVComments::wrap(IComment *comment, vynoldapi::Comment **result)
{
    auto *object = zbase::KComObject<KVComment>::create();
    object->init(GetParent(), m_slide, comment);
    *result = object;
    return S_OK;
}

HRESULT KVComments::Item(int32_t index, vynoldapi::Comment **result)
{
    const tv_stdptr<IComments> comments = commentsOf(m_slide);
    tv_stdptr<IComment> comment;
    if (!result || !comments)
        return E_FAIL;
    // Clients count from 1 and the model from 0. With three comments, 1 to 3 read entries 0 to 2,
    // while 0 and 4 give DISP_E_BADINDEX.
    if (index < 1 || index > comments->Count() || FAILED(comments->Item(index - 1, comment.put())))
        return DISP_E_BADINDEX;
    return wrap(comment.get(), result);
}

HRESULT KVComments::Add(float left, float top, BSTR author, BSTR authorInitials, BSTR text, vynoldapi::Comment **result)
{
    const tv_stdptr<IComments> comments = commentsOf(m_slide);
    // A missing collection is reported before a bad text; null and empty texts are refused alike.
    if (!comments || !text || !*text)
        return comments ? E_INVALIDARG : E_FAIL;
    tv_stdptr<IComment> comment;
    const HRESULT hr = changeComments(
        this, m_slide, { "Comments", "Add" },
        [&] {
            // The authors are fetched before anything is added, so failing to get them leaves the
            // list untouched. Signing needs both the authors and the new record, hence it comes
            // third, and position and text are set only on a signed comment.
            tv_stdptr<ICommentAuthors> authors;
            HRESULT made = m_slide.get()->getPresentation()->getCommentAuthors(authors.put());
            if (SUCCEEDED(made))
                made = comments->Add(comment.put());
            if (SUCCEEDED(made))
                made = signComment(comment.get(), authors.get(), bstrToQString(author), bstrToQString(authorInitials));
            if (FAILED(made))
                return made;
            comment->SetPosition(twips(left), twips(top));
            return comment->SetText(text);
        },
        left, top, author, authorInitials, text);
    // The result is optional: without it the comment is still added and only the status is
    // returned.
    return SUCCEEDED(hr) && result ? wrap(comment.get(), result) : hr;
}

HRESULT KVComments::DeleteAll()
{
    const tv_stdptr<IComments> comments = commentsOf(m_slide);
    return !comments
        ? E_FAIL
        : changeComments(this, m_slide, { "Comments", "DeleteAll", QStringLiteral("Delete all comments") }, [&] {
              HRESULT hr = S_OK;
              // Taking the first entry each time avoids indexes that shift during removal. A
              // failed removal ends the loop with its error instead of trying the same entry
              // forever, and an empty list succeeds at once.
              while (SUCCEEDED(hr) && comments->Count()) {
                  tv_stdptr<IComment> comment;
                  comments->Item(0, comment.put());
                  hr = comments->Remove(comment.get());
              }
              return hr;
          });
}

// ---- One ----

void KVComment::init(IKCoreObject *parent, const PageRef &slide, IComment *comment)
{
    m_slide = slide;
    m_comment = comment;
    _Create(parent->GetApplication(), parent);
}

// Looks the record up in the slide's present list on each call, because m_comment alone would not
// show that it was removed. The pointer is borrowed from m_comment, so callers must not release
// it.
IComment *KVComment::comment() const
{
    const tv_stdptr<IComments> comments = commentsOf(m_slide);
    return comments && comments->IndexOf(m_comment.get()) >= 0 ? m_comment.get() : nullptr;
}

IComment *KVComment::known() const
{
    return commentsOf(m_slide) ? m_comment.get() : nullptr;
}

// The getter to call comes in as a member pointer, so author, initials and text share one check
// and one string conversion.
HRESULT KVComment::text(BSTR *result, const WCHAR *(IComment::*get)()) const
{
    return known() ? answer(result, bstrFrom(toQString((m_comment.get()->*get)()))) : E_FAIL;
}

HRESULT KVComment::get_Author(BSTR *result)
{
    return text(result, &IComment::GetAuthorName);
}

HRESULT KVComment::get_AuthorInitials(BSTR *result)
{
    return text(result, &IComment::GetAuthorInitials);
}

HRESULT KVComment::get_Text(BSTR *result)
{
    return text(result, &IComment::GetText);
}

HRESULT KVComment::get_DateTime(double *result)
{
    constexpr double DayMilliseconds = 24 * 60 * 60 * 1000;
    int year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0, millisecond = 0;
    IComment *own = known();
    if (!own || FAILED(own->GetDate(&year, &month, nullptr, &day, &hour, &minute, &second, &millisecond)))
        return E_FAIL;
    const int time = ((hour * 60 + minute) * 60 + second) * 1000 + millisecond;
    // The result is a Julian date, whose days begin at noon, hence the half day taken off. 06:00
    // on 1 January 2000 is day 2451545 plus 0.25 minus 0.5, which gives 2451544.75.
    return answer(result, double(QDate(year, month, day).toJulianDay()) + time / DayMilliseconds - 0.5);
}

HRESULT KVComment::get_AuthorIndex(int32_t *result)
{
    IComment *own = known();
    return own ? answer(result, own->GetIndex()) : E_FAIL;
}

HRESULT KVComment::get_Left(float *result)
{
    int x = 0, y = 0;
    IComment *own = known();
    // Turns the stored twips back into points, the reverse of what Add() does: 1440 twips read as
    // 72.
    return own && SUCCEEDED(own->GetPosition(&x, &y)) ? answer(result, float(x) / TwipsPerPoint) : E_FAIL;
}

HRESULT KVComment::get_Top(float *result)
{
    int x = 0, y = 0;
    IComment *own = known();
    return own && SUCCEEDED(own->GetPosition(&x, &y)) ? answer(result, float(y) / TwipsPerPoint) : E_FAIL;
}

HRESULT KVComment::Delete()
{
    // Uses comment() and not known(), so deleting the same comment twice gives E_FAIL the second
    // time.
    IComment *own = comment();
    return own
        ? changeComments(this, m_slide, { "Comment", "Delete" }, [&] { return commentsOf(m_slide)->Remove(own); })
        : E_FAIL;
}

HRESULT KVComment::ClaimForCurrentUser()
{
    IComment *own = comment();
    if (!own)
        return E_FAIL;
    // Calls apiCall() directly, so unlike Delete() this sends no view event.
    return apiCall(this, m_slide.document(), { "Comment", "ClaimForCurrentUser" }, [&] { return claimComment(m_slide.as<ISlide>(), own); });
}

HRESULT KVComment::UpdateDateTime()
{
    IComment *own = comment();
    return own
        ? apiCall(this, m_slide.document(), { "Comment", "UpdateDateTime", QStringLiteral("Update Comment Date Time") },
            [&] { return updateCommentTime(own); })
        : E_FAIL;
}

HRESULT KVComment::CopyToClipboard()
{
    // A deleted comment can't be copied, although get_Text() can still read it.
    IComment *own = comment();
    return own ? KCommentHandler::copy(m_slide.document(), KCommentHandler::fullText(own)) : E_FAIL;
}

HRESULT KVComment::CopyTextToClipboard()
{
    IComment *own = comment();
    return own ? KCommentHandler::copy(m_slide.document(), toQString(own->GetText())) : E_FAIL;
}
