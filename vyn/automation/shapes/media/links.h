#pragma once
// What slides show of files that lie elsewhere: objects of other programs, pictures, media and charts.
#include "vyn/automation/shapes/media/object_update.h"

#include <QImage>
#include <QString>

#include <functional>
#include <map>
#include <memory>
#include <vector>

class Asker;
struct IKDocument;
struct IKExObjAtom;
namespace chart {
class Workbook;
}

namespace links {

enum class Kind { None, Object, Medium, Picture, Chart };
Kind kindOf(const drawing::AbstractShape *shape);

/// As people read it; behind a "!" the part of the file that is meant.
QString sourceOf(const drawing::AbstractShape *shape);
/// The file that a link means; relative ones start where the presentation lies.
QString fileOf(IKDocument *document, const QString &link);
/// The same for a medium of a presentation in that folder. Those that are gone are looked for beside it: both are moved
/// together.
QString fileOfMedium(const QString &folder, const IKExObjAtom *medium);
/// A link that hasn't moved.
QString fileOfMedium(const QString &folder, const QString &link);
/// What a click on a linked object opens.
QString clickedLinkOf(const drawing::AbstractShape *shape);
/// The whole file, whichever part of it the shape shows.
QString fileOf(const drawing::AbstractShape *shape);
/// Those whose host would have to be called first stay addresses, so that nobody looks for them by mistake. This is their path.
QString pathOfFile(const QString &file);
/// Which slide or sheet of it an object shows; empty for all of it, and for all else.
QString partOf(const drawing::AbstractShape *shape);
/// Whether its file is gone from this computer. One on a server may be there.
bool isLost(const drawing::AbstractShape *shape);
/// Of a medium in a show. What strangers linked, and what stands where their files arrive, might be people's own, whose name they guessed.
bool mayPlay(const drawing::AbstractShape *shape, const QString &folder);
bool mayPlay(const drawing::AbstractShape *shape);
/// People agreed that this one takes in that file, now and tomorrow.
void letIn(const drawing::AbstractShape *shape, const QString &file);
/// Whether what is made of the presentation may hold that file: it lies beside it, or people agreed. For others, see FileForOthers.
bool mayTravel(const drawing::AbstractShape *shape, const QString &file);
/// For clicks in shows: whether others may have linked it. They know no place of people's files, but usual names.
bool mayBeGuessed(const drawing::AbstractShape *shape);
/// What follows its file without being asked for each time. Pictures and media always do.
bool updatesByItself(const drawing::AbstractShape *shape);

/// People linked or updated it themselves: as long as the presentation is open, it follows its file. Slides of this very presentation are shown only then.
void follow(drawing::AbstractShape *shape);

// Inside the caller's step.
HRESULT setSource(drawing::AbstractShape *shape, const QString &source);
HRESULT setUpdatesByItself(drawing::AbstractShape *shape, bool wanted);
/// What the link led to stays in the presentation. Asker: who wants that file read; S_FALSE when he may not.
HRESULT breakLink(const Asker &asker, drawing::AbstractShape *shape);

}

/// See ScriptObjects.
void eachUpdatedFile(KVPresentation *presentation, const std::function<QString(const QString &)> &change);

/// The links of a presentation. Nothing is ever read because a file says so: a picture of somebody's own files would travel
/// on with the presentation.
class KVynOleLinks {
public:
    explicit KVynOleLinks(KVPresentation *presentation);

    /// In the order of pages and shapes, those in groups, too.
    std::vector<drawing::AbstractShape *> CollectLinks() const;
    /// Those of a kind that update by themselves.
    std::vector<drawing::AbstractShape *> CollectAutomaticLinks(links::Kind kind) const;
    /// Shows what the file holds now, as one undo step. STG_E_FILENOTFOUND when it is gone, LinkedPartMissing when the
    /// slide or one of the chart's sheets is (those that are there count all the same), S_FALSE when the asker may not read it.
    HRESULT UpdateLink(const Asker &asker, drawing::AbstractShape *shape, ObjectPicture when) const;
    /// For people, why that failed.
    static QString explain(HRESULT failure, const drawing::AbstractShape *shape);
    /// Each of them, after one question for all; answers the first failure, else S_FALSE when some may not be read.
    HRESULT Update(const Asker &asker, const std::vector<drawing::AbstractShape *> &some) const;

private:
    HRESULT update(drawing::AbstractShape *shape, ObjectPicture when, const std::function<bool(const QString &)> &mayRead) const;

    KVPresentation *const m_presentation;
    mutable std::map<QString, std::pair<HRESULT, std::shared_ptr<chart::Workbook>>> m_books; ///< each is read once for all its charts
    mutable std::map<QString, QImage> m_pictures; ///< the same for objects, by their file and its part
};
