#pragma once
// What our files say in binary tags of their own, which other programs keep without knowing them.
#include <QCryptographicHash>
#include <QtEndian>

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

/// A small package with the formats that texts have which say none.
constexpr char kTextStyleTag[] = "___TEXT";

/// The document's own macros: how its parts call them, and their text.
constexpr char kMacrosTag[] = "___MACROS";
enum MacroText { MacroKind, MacroSource };

/// Small packages name a picture that the presentation has anyway by this and the digest under which its store knows it.
constexpr char kPictureAddress[] = "picture:";

/// What the records of a shape or page were when its markup was kept beside them. Where that is no longer so, somebody has changed
/// the shape who doesn't know the markup.
constexpr char kDigestTag[] = "___KEPT";
inline QByteArray shapeDigest(int type, const QByteArray &formats, const QByteArray &text)
{
    QCryptographicHash hash(QCryptographicHash::Md5);
    hash.addData(QByteArray::number(type));
    hash.addData(formats);
    hash.addData(text);
    return hash.result();
}
/// Behind it: where the shape was. Those that were only moved keep their markup.
inline QByteArray placeDigest(uint32_t flags, const QByteArray &anchor)
{
    constexpr uint32_t Mirrored = 0xC0;
    return shapeDigest(int(flags & Mirrored), anchor, {});
}
/// Behind these two lies the markup of shapes that need no package, since it refers to nothing: most of a small package says only
/// that it is one.
constexpr int kDigestsSize = 32;
constexpr char kPiecePart[] = "ppt/piece.xml", kPieceMark[] = "PIECE";
inline QByteArray packedPiece(const QByteArray &markup)
{
    return kPieceMark + qCompress(markup);
}
/// Empty when it is damaged.
inline QByteArray unpackedPiece(const QByteArray &piece)
{
    constexpr int MostPacked = 1032; // no byte stands for more
    const QByteArray packed = piece.mid(int(sizeof kPieceMark) - 1);
    const bool isSound = packed.size() > 4 && qFromBigEndian<uint32_t>(packed.constData()) / MostPacked <= uint32_t(packed.size());
    return isSound ? qUncompress(packed) : QByteArray();
}

}
