#pragma once
// What linked pictures may show of other files.
#include "core/base/byte_source.h"
#include "core/base/known_places.h"
#include "core/base/link_address.h"
#include "core/base/ptr.h"
#include "core/base/types.h"
#include "core/paint/variant_image.h"

#include <QDateTime>
#include <QHash>
#include <QSet>
#include <QStringList>
#include <QUuid>

#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <vector>

class QFile;
struct IKBlipAtom;
struct IKExObjAtom;
struct IKPictureStore;

namespace drawing {

/// What a link of another document becomes in this one.
struct IncomingLink {
    QString name;
    zbase::ByteSourcePtr copy {}; ///< of what it showed there
};

/// What this computer alone knows of the links in a document: whoever gets it learns nothing of the files that are here.
struct KnownLinks {
    QStringList allowed {}; ///< files that people let it take in, and marks of the links that they let show them: see LinkFolder::allowLink
    QStringList shown {}; ///< files that it showed unasked when it lay elsewhere, and goes on showing, and marks of links to those that it was let
    QHash<QString, QString> moved {}; ///< by linkOfTarget, links from when the document lay elsewhere, and what they would be called here
    bool knowsGuests = false; ///< all web and mail links of others are among these, also where files of others arrive: the rest is people's own
    bool isMadeHere = false; ///< people began it themselves, or kept it among their own files, before it came to where files of others arrive
    bool mayGoBack = false; ///< others sent it, wherever people keep it since: a form that they fill in later
    bool lacksMarks = false; ///< earlier versions noted the files alone: what names them was people's own, but in a form
};

/// Of a link that people let show that file. real: without links in it.
QString markOfLink(const QString &link, const QString &real);
/// Among KnownLinks::allowed; all others are files.
bool isMarkOfLink(const QString &allowed);
/// Whether it lets a link show that file.
bool isMarkFor(const QString &allowed, const QString &real);

/// Where links begin that name no whole path, and which files they may show: markup can name any, and what they show travels on with
/// the document. Pages are painted while that moves.
class LinkFolder : public std::enable_shared_from_this<LinkFolder> {
public:
    /// People agreed to it.
    void allow(const QString &file);
    /// The same for what this link shows: others may have guessed the file, and no link of theirs shows it for that.
    void allowLink(const QString &link, const QString &file);
    /// They changed their mind: what they see of it stays until it is read anew.
    void takeBack(const QString &real);
    /// It showed this before. file: or a mark.
    void showAgain(const QString &file);
    KnownLinks known() const
    {
        const std::lock_guard lock(m_mutex);
        return { m_allowed.values(), m_shown.values(), m_movedLinks, m_knowsGuests, m_isMadeHere, isForm(), m_lacksMarks };
    }
    void learn(const KnownLinks &known);
    void setKnowsGuests()
    {
        const std::lock_guard lock(m_mutex);
        m_knowsGuests = true;
    }
    bool isMadeHere() const { return m_isMadeHere; }
    void setMadeHere(bool isMadeHere = true) { m_isMadeHere = isMadeHere; }
    /// An empty one: it means what it says again, and people chose that.
    void moveLink(const QString &link, const QString &meaning);
    bool hasMoved(const QString &link) const;
    /// Whether others may have made it, as this document came from that folder. Colleagues and other programs follow what people's own say.
    bool isOfStranger(const QString &link, const QString &folder) const;
    /// What a drawn name says on other computers. People's own films travel beside the document, and are found there by their last name.
    enum class Elsewhere { LeadsNowhere, IsFoundBeside };
    /// For a link that comes from there, and that nobody chose for this document: what it is called here. Whoever gets the document learns no place of
    /// people's files from that, and no link of others can take its meaning over.
    QString nameFor(const QString &link, const LinkFolder &from, const QString &meaning, Elsewhere elsewhere = Elsewhere::LeadsNowhere);
    /// The same for one to click: see nameOfClick.
    QString drawName(const QString &link) const { return drawnName(link, m_secret); }
    /// For one that people make here: the path, which colleagues follow, but in a stranger's form such a name.
    QString nameForOwn(const QString &link);
    /// For a picture, film or sound that people link or load, and may show that file from now on. In a form, one that would tell a place has a name
    /// that can't be guessed; everybody's shares go on being found by colleagues and other programs.
    QString nameForShown(const QString &link, const QString &file);
    /// What those pictures of the document are called that read their file.
    void setNames(std::function<QStringList()> names) { m_names = std::move(names); }
    /// Whether one of them bears that name already, and nobody let it show the file: others may have guessed it, and would get what people allow their own.
    bool isTaken(const QString &name, const QString &file) const;
    /// What to look for: the link itself where it hasn't moved.
    QString meaningOf(const QString &link) const;
    /// real: without links in it.
    bool isAllowed(const QString &real) const
    {
        const std::lock_guard lock(m_mutex);
        return m_allowed.contains(real);
    }
    /// What people chose, or what it showed before. Files beside the document need neither.
    bool mayShow(const QString &link, const QString &real) const;
    /// Whether people made or loaded the link to the file that it shows there, which is more than to let the document go on showing it. Others may have
    /// guessed the same file.
    bool isChosen(const QString &link, const QString &file) const;
    /// Whether what the link leads to may be painted or played now. Files that are written for others get what people chose or hand on, and nothing that
    /// others may have guessed.
    bool takes(const QString &link, const QString &file) const;
    /// What a file shows: read once, however many link to it, until somebody changes it.
    zpt::VariantImage picture(QFile &file);
    /// Asks the disk, which may be slow, which of the files that were read so far have changed since. Any thread may call what this returns.
    std::function<QStringList()> changedFiles();
    /// They are read anew, and their pictures show that from now on.
    void follow(const QStringList &changed);
    /// How often they did.
    int changes() const { return m_changes; }
    void set(const QString &path)
    {
        const std::lock_guard lock(m_mutex);
        m_path = path;
    }
    QString path() const
    {
        const std::lock_guard lock(m_mutex);
        return m_path;
    }
    /// While parts of another document come in, or of this one from when it lay in another folder.
    using Moved = std::function<IncomingLink(const QString &)>;
    void setIncoming(Moved moved, bool isOwn = false, bool isOfStrangers = false)
    {
        const std::lock_guard lock(m_mutex);
        m_moved = std::move(moved);
        m_isOwn = isOwn;
        m_takesInStrangers = isOfStrangers && !isOwn;
        m_holdsOwnFiles = m_holdsOwnFiles && (!m_moved || isOwn);
    }
    bool isMoving() const
    {
        const std::lock_guard lock(m_mutex);
        return bool(m_moved);
    }
    /// It was begun here, and no film or object came in from another one since.
    bool holdsOwnFiles() const
    {
        const std::lock_guard lock(m_mutex);
        return m_holdsOwnFiles;
    }
    void setHoldsOwnFiles(bool areOwn)
    {
        const std::lock_guard lock(m_mutex);
        m_holdsOwnFiles = areOwn;
    }
    /// Of another one.
    bool isTakingIn() const
    {
        const std::lock_guard lock(m_mutex);
        return m_moved && !m_isOwn;
    }
    /// Of one that others made.
    bool isTakingInStrangers() const
    {
        const std::lock_guard lock(m_mutex);
        return m_moved && m_takesInStrangers;
    }
    /// Others made all of this document, which lies in no folder: it was only read for its parts, or begins a new one.
    void setOfStrangers(bool isOfStrangers) { m_isOfStrangers = isOfStrangers; }
    /// That, or it came to where files of others arrive, and people didn't make it.
    bool isOfStrangers() const;
    /// Whether it may go back to others who sent it: a form that people fill in, also where they keep it among their own files. It learns only what they
    /// see of what they put into it.
    bool mayGoBack() const { return m_mayGoBack || isOfStrangers(); }
    void setMayGoBack(bool mayGoBack) { m_mayGoBack = mayGoBack; }
    /// Whether people's own link would tell such others where they keep their files.
    bool tellsPlace(const QString &link) const;
    /// Whether strangers chose what such a film or sound plays: it came from a document of theirs, however often it was copied or saved since.
    bool isOfGuest(const QString &link) const;
    void noteGuest(const QString &link);
    IncomingLink incoming(const QString &link) const
    {
        const auto moved = [this] {
            const std::lock_guard lock(m_mutex);
            return m_moved;
        }();
        return moved ? moved(link) : IncomingLink { link };
    }

private:
    /// As it was opened, wherever a copy of it lies.
    bool isForm() const { return m_mayGoBack || m_isOfStrangers; }
    /// tellsPlace, if it means what it says.
    bool leadsToPlace(const QString &link) const;
    bool isLetIn(const QString &link, const QString &real) const;

    const QByteArray m_secret = QUuid::createUuid().toRfc4122();
    mutable std::mutex m_mutex;
    QString m_path;
    Moved m_moved;
    bool m_isOwn = false, m_knowsGuests = false, m_takesInStrangers = false, m_holdsOwnFiles = false, m_lacksMarks = false;
    std::atomic<bool> m_isOfStrangers { false }, m_isMadeHere { false }, m_mayGoBack { false };
    QHash<QString, QString> m_movedLinks;
    std::function<QStringList()> m_names;
    QSet<QString> m_allowed, m_shown; ///< without links in them; strangers' documents name thousands

    struct KnownFile {
        QDateTime time;
        qint64 size = -1;
        zpt::VariantImage picture {};
        qint64 unasked = 0; ///< bytes that were read without a word of people
    };
    std::mutex m_reading;
    QHash<QString, KnownFile> m_known; ///< by their paths without links
    std::atomic<int> m_changes { 0 };
};

/// While this lives, linked files show nothing on this thread that people haven't chosen: it writes a file for others. Whatever is painted into that
/// would tell them what lies here under names that they guessed.
class WrittenForOthers {
public:
    /// handedOn: files that people let others have all the same, without links in them.
    explicit WrittenForOthers(const QStringList &handedOn = {});
    ~WrittenForOthers();
    WrittenForOthers(const WrittenForOthers &) = delete;
    static bool isNow();

private:
    friend class LinkFolder;
    const QStringList m_handedOn;
    const WrittenForOthers *const m_outer;
    const KnownPlaces m_places;
};

LinkFolder &linkFolderOf(IKPictureStore *store);
/// What a link of one document becomes in another, where a file of that name may be a private one.
QString linkElsewhere(const QString &link, const LinkFolder &from, LinkFolder &to);
/// The link of a film or sound as it is meant where the document lies now.
QString linkOfMedium(const IKExObjAtom *medium);
/// All of a document, whatever they fill: shapes, backgrounds, bullets, themes. The oldest first.
std::vector<zbase::tv_stdptr<IKBlipAtom>> linkedPictures(IKPictureStore *store);
/// The same for this document. Formats and designs bring those of others: embedded ones come without what nobody sees of them, such as where a photo was taken.
/// Links begin in another folder: here they would show a file of that name beside it.
zbase::tv_stdptr<IKBlipAtom> pictureFor(IKPictureStore *store, IKBlipAtom *picture);
/// The document holds what the picture shows now, whatever becomes of its file.
void keepCopyOfLink(IKBlipAtom *picture);
/// Whether what takes the place of that picture is only linked, too. Strangers who chose so would see nothing of it, but where people's files lie.
bool staysLinked(const IKBlipAtom *picture);
/// A link that people make themselves: its file may be read. createLink alone is for what markup says.
HRESULT linkPictureFile(IKPictureStore *store, const QString &file, IKBlipAtom **out);

}

/// Whether others may have made the presentations and designs that lie there. What this program keeps for people is theirs, and on sticks they have their own.
bool isPlaceOfStrangers(const QString &folder);
/// Of this user, and the same for all runs: no document can know it.
const QString &ownSecret();
/// That of the process that this one works for, before anything asks for it.
void useSecret(const QString &secret);
/// The name in LinkFolder of an address that clicks open, where a picture called the same is another matter. The same for all spellings that lead to the
/// same file: what others write in codes must not take over people's own link.
QString nameOfClick(const QString &address);
