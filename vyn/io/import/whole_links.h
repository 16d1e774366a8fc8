#pragma once
#include "core/drawing/link_folder.h"

#include <QSet>

struct IKActionSettingImpl;
struct IPresentation;
namespace drawing {
class AbstractShape;
}
namespace opc {
class Package;
}

/// The file that an address means which stands in a document of that folder; empty when there is none on this computer.
QString localFile(const QString &address, const QString &folder);
/// The same for what a document shows or plays, seen or not.
QString meantFile(const QString &link, const QString &folder, const drawing::LinkFolder &known);
/// Of these, what it may show. Empty also for what it only guessed: known tells what people linked or loaded.
QString shownFile(const QString &link, const QString &folder, const drawing::LinkFolder &known);
/// Whether such a film or sound lies in the very folder of its document: people save a mail's talk and film to the same place, whatever else lies there.
/// What was there before them is meant by an exact link, which was a guess.
bool isPutBeside(const QString &link, const QString &folder, const drawing::LinkFolder &known);
/// Of workbooks and presentations, others show parts: a stranger may want more of one than people take from it.
bool hasParts(const QString &file, bool isThere = true);
enum class Moving {
    Document,
    Pages, ///< into another one: what they would read of workbooks there waits for people, if they came by mail or as a download
};
/// What such a link becomes when its document moves from one folder to another, or loses its own (`to` is empty): it goes on showing that file.
/// Where it showed nothing, a stranger may have guessed what people have: it never means a file of that name in the new place.
/// file: its shownFile.
/// Only what people chose may be called so in the document. Others get that back, and would learn which of their guesses are there: see LinkFolder.
QString movedSource(const QString &link, const QString &file, const QString &from, const QString &to, Moving what);
/// Where clicks lead on this computer. In a document that was moved, or copied from, the address stays what it was: a whole path would tell others the
/// names of people's folders.
QString meaningOfClick(const QString &address, const drawing::LinkFolder &known);
/// Whether nobody learns from it in which folders people keep their files.
bool tellsNoFolder(const QString &address);
/// What an address in a document of one folder means in one of another folder, or in one that has none yet (`to` is empty), for clicks to
/// lead to the same file.
QString movedLink(const QString &address, const QString &from, const QString &to, const drawing::LinkFolder &known);

/// Files name what lies beside them without its folder. Slides and shapes that come from such a file into another
/// presentation go on leading to the same pictures, films and documents.
class WholeLinks {
public:
    /// Before the document goes into a file of which nobody will know whose links it has: those of others lead nowhere then.
    static void dropGuests(IPresentation *document);

    /// Where they come from.
    struct Source {
        bool isOther = false; ///< else they stay as they are
        QString folder {}; ///< empty without a file
        drawing::KnownLinks known {}; ///< there
        bool isOfStranger = false; ///< another program says so: it may name any folder
        bool isSame = false; ///< this very document, which lay there then
        QString file {}; ///< itself, where that is known
        QStringList handedOn {}; ///< without links in them: pictures that nobody chose there, but people let come along
    };
    /// What comes in while this lives is changed; links that the document has now stay as they are.
    WholeLinks(IPresentation *document, const Source &source);
    ~WholeLinks();
    WholeLinks(const WholeLinks &) = delete;
    /// Films and links to click; pictures are changed while they come in. Inside the caller's step.
    /// receiver: who gets the document's pages afterwards, if it isn't open itself.
    void apply(IPresentation *receiver = nullptr) const;

    /// Files that pages in this package show as pictures, and that nobody chose there. They stay behind until people agree, and are `handedOn`:
    /// whoever gets the document would get them, too.
    static QStringList unaskedPictures(const opc::Package &pages, const Source &source);

private:
    drawing::IncomingLink moved(const QString &picture) const;
    QString shownThere(const QString &link) const;
    QString movedHere(const QString &link, const QString &file) const;
    bool tellsPlace(const QString &link, const drawing::LinkFolder &places) const;
    QString withoutPlace(const QString &link, const QString &name) const;
    bool changesPrograms(const drawing::LinkFolder &places) const;
    void applyToPrograms(drawing::LinkFolder &places) const;
    void applyToObjects() const;

    IPresentation *const m_document;
    const Source m_source;
    QString m_folder; ///< of the document
    drawing::LinkFolder m_known;
    drawing::LinkFolder *m_places; ///< of the document; null where links stay as they are
    size_t m_media = 0;
    int m_hyperlinks = 0;
    QSet<IKActionSettingImpl *> m_programs; ///< buttons that run one
    QSet<drawing::AbstractShape *> m_objects;
};
