#pragma once
// What our files say in binary tags of their own, which other programs keep without knowing them.
#include "core/base/unpacked.h"
#include "modules/pptreader/records.h"

#include <QCryptographicHash>

namespace ppt {

/// Old files hold the password to modify in the clear. Ours have the hash of it, in texts under this tag of the document.
constexpr char kModifyTag[] = "___MODIFY";
enum ModifyText { HashAlgorithm, HashSalt, HashValue, HashSpins };

/// Groups of slides: each is a list like those of named shows, with a second text by which scripts know it.
constexpr char kSectionsTag[] = "___SECTIONS";
enum SectionText { SectionName, SectionId };

/// The digest of a page's transition in the words of old files, and the small package with its markup.
constexpr char kTransitionTag[] = "___TRANSITION";

/// The name of a layout that old files have as a master of title slides. It shows what is drawn on its master, too.
constexpr char kLayoutTag[] = "___LAYOUT";

/// Some programs draw what lies on a master in its own colours. For them, slides with other colours follow a copy of it, which has
/// under this tag the original's number and the digest of its own records up to its shapes: one that somebody changed is a design.
constexpr char kCopyTag[] = "___COPY";

/// A small package with the formats that texts have which say none.
constexpr char kTextStyleTag[] = "___TEXT";

/// The own macros of the document or a page: how its parts call them, their text, and the id of their relationship, by which people's
/// answers know those that came from elsewhere.
constexpr char kMacrosTag[] = "___MACROS";
enum MacroText { MacroKind, MacroSource, MacroId };

/// Kept markup names a picture that the presentation has anyway by this and the digest under which its store knows it, and an
/// embedded file by its number there.
constexpr char kPictureAddress[] = "picture:", kObjectAddress[] = "object:";

/// What the records of a shape or page were when its markup was kept beside them. Where that is no longer so, somebody has changed
/// the shape who doesn't know the markup.
inline QByteArray shapeDigest(int type, const QByteArray &formats, const QByteArray &text)
{
    QCryptographicHash hash(QCryptographicHash::Md5);
    hash.addData(QByteArray::number(type));
    hash.addData(formats);
    hash.addData(text);
    return hash.result();
}
/// Slides change their titles and places, which stand behind their number.
inline QByteArray aboutLink(const QString &target, const QString &place, const QString &tip)
{
    return (target.trimmed() + (target.isEmpty() ? place.section(QLatin1Char(','), 0, 0) : place) + tip).toUtf8();
}
/// Records for a digest. They name links by numbers, under which other programs may put something else. about: aboutLink by number.
template <class About> QByteArray withLinks(const QByteArray &records, About about)
{
    constexpr char Action[] = { 0, 0, char(RtInteractiveInfoAtom & 0xFF), char(RtInteractiveInfoAtom >> 8), 16, 0, 0, 0 };
    const QByteArray header = QByteArray::fromRawData(Action, sizeof Action);
    QByteArray all = records;
    for (int at = records.indexOf(header); at >= 0; at = records.indexOf(header, at + 1)) {
        Cursor c(records.constData() + at, records.size() - at);
        c.skip(header.size() + int(sizeof(uint32_t))); // the sound
        all += about(c.u32());
    }
    return all;
}
/// Where the shape was. Those that were only moved keep their markup.
inline QByteArray placeDigest(uint32_t flags, const QByteArray &anchor)
{
    constexpr uint32_t Mirrored = 0xC0;
    return shapeDigest(int(flags & Mirrored), anchor, {});
}

/// All kept markup that needs no package, as it refers only to addresses: packed as one it takes a tenth of what it would alone.
/// Each piece lies behind its length, a number (of the shape, or what a tag names) and the starts of both digests. It begins with
/// its relationships, a line each with tabs between id, type and target.
constexpr char kPiecesTag[] = "___PIECES";
constexpr int kDigestStart = 8;
constexpr uint32_t kFirstOfPages = 0x80000000; ///< pieces that belong to no shape
constexpr char kPiecePart[] = "ppt/piece.xml", kPieceMark[] = "PIECE";
inline QByteArray packedPieces(const QByteArray &pieces)
{
    constexpr int Best = 9;
    return pieces.isEmpty() ? pieces : kPieceMark + qCompress(pieces, Best);
}
/// Empty when they are damaged.
inline QByteArray unpackedPieces(const QByteArray &bytes)
{
    constexpr int Longest = 256 << 20;
    return bytes.startsWith(kPieceMark) ? unpackedWithLength(bytes.mid(int(sizeof kPieceMark) - 1), Longest) : QByteArray();
}

/// Older files of ours have both whole digests and the piece, packed by itself, in a tag of the shape.
constexpr char kDigestTag[] = "___KEPT";
constexpr int kDigestSize = 16;

}
