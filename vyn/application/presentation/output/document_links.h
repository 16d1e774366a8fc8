#pragma once
// Where a presentation leads to: files that it shows or plays, and what clicks open.
#include <QSet>
#include <QString>
#include <QStringList>

#include <functional>
#include <vector>

class KVPresentation;

/// Answers what takes the place of an address.
using LinkChange = std::function<QString(const QString &)>;

enum class LinkedPictures {
    All, ///< also those that come back when people take a change back, such as a removed page
    Seen,
};
/// Visits every address that leads out of the presentation.
void eachAddress(KVPresentation *presentation, const LinkChange &change, LinkedPictures which = LinkedPictures::All);
/// Only those of files that it shows or plays, whoever holds them: shapes, backgrounds, bullets, layouts, themes, charts.
void eachShownAddress(KVPresentation *presentation, const LinkChange &change, LinkedPictures which = LinkedPictures::All);

/// Before the presentation moves from one folder to another, or loses its own: it goes on showing the same files, and leading to them.
void keepLinks(KVPresentation *presentation, const QString &from, const QString &to);

/// Undo and redo bring back links from before a presentation moved, which would show what bears their names in the new place.
class FormerLinks {
public:
    void noteMove(KVPresentation *presentation, const QString &from, const QString &to);
    /// After each undo and redo.
    void follow(KVPresentation *presentation);

private:
    struct Move {
        uint32_t serial; ///< of the last step before it
        QString from, to;
    };
    std::vector<Move> m_moves;
    QSet<QString> m_present; ///< those that moved along
};

/// The same for a copy: as long as it lives.
class LinksOfCopy {
public:
    LinksOfCopy(KVPresentation *presentation, const QString &to);
    ~LinksOfCopy();
    LinksOfCopy(const LinksOfCopy &) = delete;

private:
    KVPresentation *const m_presentation;
    QStringList m_former; ///< in the order in which they are visited
};
