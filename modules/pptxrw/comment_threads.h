#pragma once
// Comments as newer programs write them: threads, in parts of another kind and with authors of their own.
#include "core/store/raw_parts.h"

#include <QHash>
#include <QSet>

#include <vector>

struct IComment;
struct ICommentAuthors;
struct IKDrawingDataMgr;
struct ISlide;
namespace opc {
class Package;
class Relationships;
}
namespace dml {
struct WriteContext;
}

namespace pptxrw {

/// The relationships by which a slide leads to its threads, and the document to those who wrote them.
constexpr char kThreads[] = "http://schemas.microsoft.com/office/2018/10/relationships/comments";
constexpr char kThreadAuthors[] = "http://schemas.microsoft.com/office/2018/10/relationships/authors";

/// Adds those that `part`, a slide, leads to as ordinary comments. `main`: the part that knows their authors. pictures: of the slide's presentation.
void readThreads(const opc::Package &package, const QString &main, const QString &part, ISlide *slide, ICommentAuthors *authors, IKDrawingDataMgr *pictures);

/// With line ends as markup has them.
QString wordsOf(IComment *comment);

bool leadsToThreads(const opc::Relationships &ways);
/// All comments of these slides come from threads, and nobody has changed, added or removed one: they can go back as they were,
/// unless they are to name nobody.
/// `document`: what it keeps.
bool areThreadsAsRead(const std::vector<ISlide *> &slides, const zav::RawParts &document);
/// What a page or the document keeps besides.
zav::RawParts withoutThreads(const zav::RawParts &raw);
/// The list of a page's extensions, with the one that names its threads if `ways` lead to some.
QByteArray withThreads(const QByteArray &extensions, const opc::Relationships &ways);

/// Writes all comments of a document as threads again, once somebody has changed some.
class ThreadWriter {
public:
    ThreadWriter(const std::vector<ISlide *> &slides, const zav::RawParts &document);
    /// False where none was read from a thread: ordinary comments are better known.
    bool isUsed() const { return m_isUsed; }
    QByteArray authors() const;
    void write(dml::WriteContext &, ISlide *slide, uint32_t slideId);

private:
    struct Author {
        QString id, name, initials;
    };
    void add(const Author &author, bool hasAccount = false);
    QString authorOf(IComment *comment);
    void begin(dml::WriteContext &, const char *element, IComment *comment);
    void writeText(dml::WriteContext &, IComment *comment) const;

    std::vector<QByteArray> m_knownAuthors; ///< as the file has them, but for those of whom nothing is left
    std::vector<Author> m_authors; ///< the known ones first; a single one where nobody is named
    QHash<QString, size_t> m_byId, m_byName; ///< their places: there may be as many as comments
    QSet<QString> m_taken; ///< ids of remarks
    bool m_isUsed = false;
    const bool m_isNameless;
};

}
