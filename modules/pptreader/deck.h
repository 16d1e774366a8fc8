#pragma once
// The streams of a binary presentation and what can be found in them by number.
#include "core/base/budget.h"
#include "modules/pptreader/records.h"

#include <QColor>
#include <QHash>
#include <QMap>
#include <QStringList>

#include <array>
#include <functional>
#include <memory>

class QIODevice;

namespace ppt {

/// Eight colours: background, text, shadow, title, fill, accent, link, visited link.
using ColorScheme = std::array<QRgb, 8>;

/// A text that lies in the list of slides, not on its slide.
struct OutlineText {
    std::vector<Record> records; ///< from its header to the next one
    Record later; ///< what later versions added
};

/// A slide, master or notes page of the document's lists.
struct Page {
    Record record;
    uint32_t id = 0; ///< slides and masters know each other by it
    std::vector<OutlineText> texts;

    /// Scheme, master and notes.
    struct Atom {
        int layout = 0;
        std::array<uint8_t, 8> placeholders {}; ///< what the slide had places for
        uint32_t master = 0, notes = 0;
        bool showsMasterShapes = true, hasMasterColors = true, hasMasterBackground = true;
    };
    Atom atom() const;
};

struct Font {
    QString name;
    int charSet = 1, pitchAndFamily = 0;
    std::array<Record, 4> files {}; ///< that came along: regular, bold, italic, both
};

struct Link {
    QString target, place, shown, tip;
};

struct Picture {
    QByteArray bytes; ///< as long as the deck is there
    const char *extension = ""; ///< empty: there is none
    const char *contentType = "";
};

/// Of another program: embedded, with what that stored, or linked to its file.
struct Object {
    QString program;
    QByteArray storage;
    QString file; ///< that it is linked to
    bool isIcon = false; ///< its picture is a sign for it
    QString item {}; ///< of the linked file: the part that is shown
    bool updatesItself = false;
    bool isControl = false; ///< a button or the like, which people use in shows
};

struct Sound {
    QString name;
    QByteArray bytes;
};

/// A film or sound that lies on a slide.
struct Medium {
    enum Kind { None, Video, Audio, CdAudio } kind = None;
    QString file; ///< that it is linked to
    uint32_t sound = 0; ///< else its number in the document
    bool loops = false, rewinds = false;
    Record tracks; ///< of a disc
};

struct KeptPiece {
    QByteArray digest, place; ///< or their starts: of the records when the markup was written
    QByteArray bytes; ///< empty: a package lies among the shape's formats
    bool isBesideData = false; ///< of a chart, which was what it is as long as nobody changes these
};

enum class DeckFault { None, NotADeck, Encrypted, UnknownLock, TooOld, Damaged };

class Deck {
public:
    using AskPassword = std::function<QString(int attempt)>;
    enum class Pictures { Read, LeaveOut }; ///< of long files they are most
    /// Null with a fault. Locked ones ask for a password until one fits or the answer is null.
    static std::unique_ptr<Deck> open(QIODevice *file, Pictures pictures, const AskPassword &ask, DeckFault *fault);

    /// The stream that holds title, author and the like.
    const QByteArray &summary() const { return m_summary; }
    const QByteArray &moreSummary() const { return m_moreSummary; } ///< company, manager, and what people named themselves
    /// It writes the colours of links into their letters, not into the colour scheme, and numbers have the font of their text.
    bool isFromLibreOffice() const { return m_isFromLibreOffice; }
    const Record &document() const { return m_document; }
    /// The rest was read.
    bool isCutOff() const { return m_isCutOff; }
    int lastView() const { return m_lastView; } ///< an OldView, or another one
    /// The newest state of an object that is saved under a number.
    Record object(uint32_t number) const;
    Page notesMaster() const;
    Page handoutMaster() const;

    enum List { Slides = 0, Masters = 1, Notes = 2 };
    std::vector<Page> pages(List list) const;

    Font font(int index) const { return m_fonts.value(index); }
    QList<int> fontNumbers() const { return m_fonts.keys(); }
    /// Its number among the document's shows; -1 when there is none of that name.
    int namedShow(const QString &name) const { return m_shows.value(name, -1); }
    Link hyperlinkById(uint32_t id) const { return m_links.value(id); }
    /// By its number in the store, from 1 on. Unpacks it each time; none once this has been too much.
    Picture pictureById(int number) const { return read(storedPicture(number)); }
    Picture read(const Record &picture) const;
    /// The same one for all numbers that lead to it; empty when there is none.
    Record storedPicture(int number) const;
    /// Of the picture with that digest; 0 without one.
    int pictureNumber(const QByteArray &digest) const;
    /// Markup that newer programs kept beside the records of a shape, or of what else names that number; empty without it.
    KeptPiece piece(uint32_t number) const { return m_pieces.value(number); }
    /// Of a paragraph; -1 and others without one give none.
    Record bulletPicture(int number) const;
    /// Without bytes and file when there is none.
    Object oleObjectById(uint32_t id) const;
    /// Without bytes when there is none.
    Sound soundById(uint32_t number) const;
    /// The project of macros as a compound file; empty without one.
    QByteArray macros() const;
    Medium medium(uint32_t id) const;

private:
    uint32_t newestEdit() const;
    /// For files whose end is missing, and with it where everything lies.
    void guessDirectory();
    /// Answers where the lock is described; 0 without one.
    uint32_t readDirectory(uint32_t offset);
    bool unlock(const Record &lock, const AskPassword &ask);
    void readLists();
    /// What another program stored, unpacked.
    QByteArray storedUnder(uint32_t number) const;
    void addLaterStyles(std::vector<Page> *pages) const;

    QByteArray m_stream, m_pictures, m_summary, m_moreSummary, m_lockedSummary;
    QHash<uint32_t, uint32_t> m_offsets;
    uint32_t m_documentNumber = 0;
    int m_lastView = OldSlide;
    bool m_isCutOff = false, m_isFromLibreOffice = false;
    Record m_document;
    QMap<int, Font> m_fonts;
    QHash<uint32_t, Link> m_links;
    QHash<uint32_t, Record> m_objects, m_media, m_sounds; ///< by the numbers that pages know them by
    QHash<QString, int> m_shows; ///< numbers by name
    std::vector<Record> m_pictureEntries;
    QHash<uint32_t, KeptPiece> m_pieces;
    mutable QHash<uint32_t, Sound> m_soundsRead; ///< any number of shapes may play the same bytes
    mutable Budget m_unpacking { 4000000 }; ///< some hundred megabytes
};

ColorScheme colorScheme(const Record &page);
/// Among which people could choose for pages of this master.
std::vector<ColorScheme> importColorSchemeList(const Record &master);

}
