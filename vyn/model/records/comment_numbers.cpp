/*
 * Gives comments new pairs of author and number, and rewrites the answers that name them by the
 * old pair. A caller passes each comment to add() and calls finish() at the end, or lets follow()
 * do all for one that was signed anew; in between, m_names holds the old pairs with the new ones.
 * Rewriting waits until the pairs are known, as an answer may come before the comment that it is
 * for. claimComment() signs a comment for the user and goes through follow().
 */
#include "vyn/model/records/comment_numbers.h"

#include "core/base/strings.h"
#include "core/runtime/services.h"
#include "vyn/model/document/document_data.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/records/comment_authors.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_order.h"

#include <QRegularExpression>

using zbase::tv_stdptr;

// Where now turns author 1, number 4 into author 3, number 7, an answer to the one names the other
// afterwards. Just the first such place is changed, and markup without one comes back as it was.
QByteArray withParent(const QByteArray &markup, const std::function<QPair<int, int>(int author, int number)> &now)
{
    static const QRegularExpression answered(QStringLiteral("parentCm authorId=\"(\\d+)\" idx=\"(\\d+)\""));
    QString text = QString::fromUtf8(markup);
    const QRegularExpressionMatch match = answered.match(text);
    if (!match.hasMatch())
        return markup;
    const auto [author, number] = now(match.capturedRef(1).toInt(), match.capturedRef(2).toInt());
    return text.replace(match.capturedStart(), match.capturedLength(), QStringLiteral("parentCm authorId=\"%1\" idx=\"%2\"").arg(author).arg(number)).toUtf8();
}

CommentNumbers::CommentNumbers(IPresentation *target)
    : m_target(target)
{
}

void CommentNumbers::findTaken(const IComment *added)
{
    m_taken.emplace();
    for (ISlide *slide : slidesOf(m_target)) {
        tv_stdptr<IComments> comments;
        slide->getComments(comments.put());
        for (int i = 0; comments && i < comments->Count(); ++i) {
            tv_stdptr<IComment> comment;
            // The added one may be on a slide already; its own number would then look taken.
            if (SUCCEEDED(comments->Item(i, comment.put())) && comment.get() != added)
                m_taken->insert({ comment->GetAuthorId(), comment->GetIndex() });
        }
    }
}

void CommentNumbers::add(IComment *comment, int formerAuthor, int formerNumber)
{
    tv_stdptr<ICommentAuthors> authors;
    tv_stdptr<ICommentAuthor> author;
    int number = formerNumber;
    // The slides are read once, for the first comment; later ones enter their pairs below.
    if (!m_taken)
        findTaken(comment);
    if (SUCCEEDED(m_target->getCommentAuthors(authors.put())) && SUCCEEDED(authors->FindById(comment->GetAuthorId(), author.put()))) {
        const int last = author->GetLastIndex();
        // Say the author's last number is 5 and the comment was 3. If 3 is free it stays, and so
        // does the last; if it is taken the comment gets 6 and the last becomes 6. A free 9 stays
        // and raises the last to 9.
        number = m_taken->contains({ comment->GetAuthorId(), number }) ? last + 1 : number;
        author->SetLastIndex(qMax(last, number));
    }
    comment->SetIndex(number);
    m_taken->insert({ comment->GetAuthorId(), number });
    m_comments.emplace_back(comment);
    m_names.insert({ formerAuthor, formerNumber }, { comment->GetAuthorId(), number });
}

void CommentNumbers::follow(ISlide *slide, IComment *signedAnew, int formerAuthor, int formerNumber)
{
    m_names.insert({ formerAuthor, formerNumber }, { signedAnew->GetAuthorId(), signedAnew->GetIndex() });
    tv_stdptr<IComments> comments;
    slide->getComments(comments.put());
    for (int i = 0; comments && i < comments->Count(); ++i) {
        tv_stdptr<IComment> comment;
        if (SUCCEEDED(comments->Item(i, comment.put())))
            m_comments.push_back(comment);
    }
    finish();
}

void CommentNumbers::finish() const
{
    // A pair that didn't change stands for itself, so answers to other comments stay. A second run
    // would take new pairs for former ones: with 4 now 5 and 5 now 6, an answer to 4 would end at
    // 6.
    const auto now = [this](int author, int number) { return m_names.value({ author, number }, { author, number }); };
    for (const tv_stdptr<IComment> &comment : m_comments) {
        auto *record = dynamic_cast<zav::KDTDAtom *>(comment.get());
        if (!record || record->rawParts().isEmpty())
            continue;
        zav::RawParts parts;
        for (zav::RawParts::Part part : record->rawParts().parts()) {
            if (part.bytes)
                part.bytes = zbase::byteSource(withParent(part.bytes->read(), now));
            parts.append(part);
        }
        record->setRawParts(parts);
    }
}

void showComingComments(ISlide *slide)
{
    tv_stdptr<IComments> comments;
    if (SUCCEEDED(slide->getComments(comments.put())) && comments && comments->Count())
        slide->getPresentation()->setDataFlag(DKPresentationData::ShowsComments, 1);
}

int timeZoneBias(const QDateTime &local)
{
    constexpr int Minute = 60;
    // Two hours east of Greenwich are 7200 seconds and give -120; five hours west give 300.
    return -local.offsetFromUtc() / Minute;
}

HRESULT updateCommentTime(IComment *comment)
{
    static const QRegularExpression bias(QStringLiteral("timeZoneBias=\"-?\\d+\""));
    // The date is stored as local time, so the bias beside it has to come from the same clock.
    const QString own = QStringLiteral("timeZoneBias=\"%1\"").arg(timeZoneBias(QDateTime::currentDateTime()));
    auto *record = dynamic_cast<zav::KDTDAtom *>(comment);
    zav::RawParts parts;
    for (zav::RawParts::Part part : record ? record->rawParts().parts() : std::vector<zav::RawParts::Part>()) {
        if (part.name == QLatin1String("extLst") && part.bytes)
            part.bytes = zbase::byteSource(QString::fromUtf8(part.bytes->read()).replace(bias, own).toUtf8());
        parts.append(part);
    }
    if (record)
        record->setRawParts(parts);
    return comment->SetJulianDate(comment->Now());
}

HRESULT claimComment(ISlide *slide, IComment *comment)
{
    if (toQString(comment->GetAuthorName()) == getCurrentUserName())
        return S_FALSE;
    tv_stdptr<ICommentAuthors> authors;
    // Read before signComment() overwrites both; follow() needs the old pair to find the answers.
    const int author = comment->GetAuthorId(), number = comment->GetIndex();
    HRESULT hr = slide->getPresentation()->getCommentAuthors(authors.put());
    if (SUCCEEDED(hr))
        hr = signComment(comment, authors.get());
    if (SUCCEEDED(hr))
        hr = updateCommentTime(comment);
    if (FAILED(hr))
        return hr;
    CommentNumbers(slide->getPresentation()).follow(slide, comment, author, number);
    return hr;
}
