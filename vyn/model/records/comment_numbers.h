#pragma once
#include "core/base/ptr.h"
#include "vyn/model/records/comments.h"

#include <QDateTime>
#include <QHash>
#include <QSet>

#include <functional>
#include <optional>
#include <vector>

struct IPresentation;
struct ISlide;

/// Numbers comments that come into a presentation from another slide or file. No two of an author have the same number:
/// answers name the comment that they are for by it.
class CommentNumbers {
public:
    explicit CommentNumbers(IPresentation *target);

    /// The comment has its author in the target. formerAuthor, formerNumber: what answers call it until now.
    void add(IComment *comment, int formerAuthor, int formerNumber);
    /// One of the slide has got another author and number by itself.
    void follow(ISlide *slide, IComment *signedAnew, int formerAuthor, int formerNumber);
    /// Once all of a slide have come, with what was kept of them: answers follow.
    void finish() const;

private:
    void findTaken(const IComment *added);

    IPresentation *const m_target;
    std::vector<zbase::tv_stdptr<IComment>> m_comments;
    std::optional<QSet<QPair<int, int>>> m_taken; ///< authors and numbers, once one is added
    QHash<QPair<int, int>, QPair<int, int>> m_names; ///< authors and numbers, as they were and as they are
};

/// The slide came from another presentation. Where remarks are hidden, people would hand its own on without knowing.
void showComingComments(ISlide *slide);

/// What is kept of an answer, when the comment that it is for gets another author and number.
QByteArray withParent(const QByteArray &markup, const std::function<QPair<int, int>(int author, int number)> &now);

/// The minutes from a local time to that of Greenwich, as files give them beside the times of comments.
int timeZoneBias(const QDateTime &local);
/// It was written now, by our clock.
HRESULT updateCommentTime(IComment *comment);
/// Who changes a comment signs it; answers follow. S_FALSE when it is his already.
HRESULT claimComment(ISlide *slide, IComment *comment);
