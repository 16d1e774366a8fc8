#pragma once
// Where a presentation leads to: files that it shows or plays, and what clicks open.
#include <QHash>
#include <QSet>
#include <QString>
#include <QStringList>

#include <functional>
#include <memory>
#include <vector>

class KVPresentation;
namespace drawing {
class AbstractShape;
class LinkFolder;
}

/// Null once it has gone.
drawing::LinkFolder *placesOf(KVPresentation *presentation);

/// Answers what takes the place of an address.
using LinkChange = std::function<QString(const QString &)>;

enum class LinkedPictures {
    All, ///< also those that come back when people take a change back, such as a removed page
    Seen,
};
/// Visits every address that leads out of the presentation.
void eachAddress(KVPresentation *presentation, const LinkChange &change, LinkedPictures which = LinkedPictures::All);
/// Only those that clicks open.
void eachClickedAddress(KVPresentation *presentation, const LinkChange &change);
/// Only those of files that it shows or plays, whoever holds them: shapes, backgrounds, bullets, layouts, themes, charts.
void eachShownAddress(KVPresentation *presentation, const LinkChange &change, LinkedPictures which = LinkedPictures::All);

/// Others are in their places than before: all that shows any is painted anew.
void showPicturesAnew(KVPresentation *presentation);
/// Linked pictures show their files as these are now.
void followPictures(KVPresentation *presentation);
/// The same, but nobody waits for a slow server.
void followPicturesSoon(KVPresentation *presentation);

/// Files that it shows as pictures, or else plays, though nobody chose them for it. Without links in them. shapes: only what these show; empty: all.
QStringList guessedFiles(KVPresentation *presentation, bool withMedia, const QList<drawing::AbstractShape *> &shapes = {});

/// What people's own link to a file is called in a presentation of that folder. One beside it goes to others with it, and they needn't learn how
/// people's home is called.
QString linkBeside(const QString &path, const QString &folder);

/// What becomes of the links of a presentation that moves from one folder to another, or loses its own (`to` is empty): it goes on showing the
/// same files, and leading to them. The disk is asked once for each: it may have gone by the time that the presentation moves.
class MovedLinks {
public:
    MovedLinks(KVPresentation *presentation, const QString &from, const QString &to);
    /// Asks the disk beforehand, in a turn that people may stop: thousands of files take seconds. False: they did.
    bool find(const QString &title);
    /// Once they are found: most presentations lead to no file.
    bool changesNothing() const { return m_sources.keys() == m_sources.values() && m_targets.keys() == m_targets.values(); }
    QString source(const QString &address); ///< of a file that it shows or plays
    QString target(const QString &address); ///< of what a click opens: it keeps its name rather than tell one of a folder, and a meaning
    /// In the presentation.
    void apply();
    /// The files behind them, which aren't beside it in the new place.
    QStringList shown() const { return m_shown.values(); }
    /// What links mean there that keep their text: see LinkFolder.
    const QHash<QString, QString> &meanings() const { return m_meanings; }
    /// It has moved: it goes on showing them, and its links go on meaning them.
    void allowShown();
    void noteMeanings();

private:
    bool isOwnLink(const QString &address) const; ///< to a document that people chose
    KVPresentation *const m_presentation;
    const QString m_from, m_to;
    const bool m_isNew; ///< it never lay beside anything: it gives people's own links their short names, and shows what it did
    QHash<QString, QString> m_sources, m_targets, m_meanings; ///< by address
    bool m_isNoted = false; ///< from then on, those that come back with undo are noted at once
    QSet<QString> m_shown; ///< without links in them
};

/// What this computer keeps of the links in the file that is written. links: null where it stays in its folder.
QHash<QString, QString> meaningsOfLinks(KVPresentation *presentation, const MovedLinks *links);

/// For good, before the presentation moves.
void keepLinks(KVPresentation *presentation, const std::shared_ptr<MovedLinks> &links);
void keepLinks(KVPresentation *presentation, const QString &from, const QString &to);

/// In a backup, it shows what it does where that was made.
void showSharedPictures(KVPresentation *presentation);

/// Of one that came from others: see guest_links.h. Those of a template are all its maker's; in a colleague's presentation people correct words, and links
/// that look like it stay.
void markGuestLinks(KVPresentation *presentation, bool knowsGuests, bool isTemplate);

/// Of recovered work that was never saved: what bears their names beside the file that it gets is another matter.
void loseRelativeLinks(KVPresentation *presentation, const QString &folder);

/// For a document that is made of this copy in another folder: its links open the same files, also in other programs.
void keepClickedLinks(KVPresentation *copy, const QString &to);

/// Undo and redo bring back links from before a presentation moved, which would show what bears their names in the new place.
class FormerLinks {
public:
    void noteMove(KVPresentation *presentation, const std::shared_ptr<MovedLinks> &links);
    /// After each undo and redo.
    void follow(KVPresentation *presentation);

private:
    struct Move {
        uint32_t serial; ///< of the last step before it
        std::shared_ptr<MovedLinks> links;
    };
    std::vector<Move> m_moves;
    QSet<QString> m_shown, m_clicked; ///< those that moved along
};

/// The presentation has the links of another place as long as this lives: while its file for there is described.
class LinksOfCopy {
public:
    LinksOfCopy(KVPresentation *presentation, MovedLinks &links);
    ~LinksOfCopy();
    LinksOfCopy(const LinksOfCopy &) = delete;

private:
    KVPresentation *const m_presentation;
    QStringList m_former; ///< in the order in which they are visited
};
