#pragma once
// What the pages of a binary presentation refer to by number: links, sounds, films, pictures.
#include "modules/pptwriter/picture_records.h"
#include "modules/pptwriter/text_records.h"

#include <QHash>
#include <QStringList>

namespace ppt {

class DeckParts : public ActionRecords {
public:
    /// store: keeps a record for which the file has a number of its own, and answers that number.
    DeckParts(const ContentNode &document, std::function<uint32_t(const QByteArray &record)> store);

    /// By its place in the document's list; 0 when it can't be shown.
    int pictureNumber(int index) const;
    /// A small package without the pictures that its main part shows, which lie in the store from then on, once for all. Nor has
    /// it the file `stored` that the presentation has under the number `object`.
    QByteArray withoutShared(const QByteArray &package, uint32_t object = 0, const QByteArray &stored = {});
    /// Markup that newer programs take in place of records as long as these have the same digests.
    void keep(uint32_t number, const QByteArray &digest, const QByteArray &place, const QByteArray &piece);
    uint32_t slide = 0; ///< whose shapes are written
    /// What such a digest is made of. records: of a shape's text, or of all in a group.
    QByteArray digested(const QByteArray &records) const;
    /// All of it.
    const QByteArray &pieces() const { return m_pieces; }
    /// 0: the file can't hold it.
    int soundNumber(int index);
    bool write(RecordWriter &out, const ContentNode &action, bool onHover) override;
    /// The number by which a shape names the film or sound that it plays; 0 when the file can't hold it.
    uint32_t addMedium(const ContentNode &medium);
    /// The same for a file of another program, or for a control.
    uint32_t addObject(const ContentNode &object);
    /// The number under which what another program stored can be found.
    uint32_t store(const QByteArray &storage);
    /// What later versions add to the document.
    QByteArray laterRecords() const { return m_bullets.records() + m_tips.records(); }

    /// Addresses and places inside them, in the order of the document's record.
    const std::vector<std::pair<QString, QString>> &linkTargets() const { return m_linkTargets; }

    /// What the document's record says of them.
    void writeObjects(RecordWriter &out) const;
    void writeSounds(RecordWriter &out) const;
    void writePictureList(RecordWriter &out) const;
    /// Their bytes, which lie in a stream of their own.
    const std::vector<PictureRecord> &pictures() const { return m_pictures; }

private:
    struct Entry {
        int kind = 0;
        QByteArray id;
        uint32_t size = 0, place = 0; ///< in the stream
        uint32_t uses = 0;
    };
    enum { NoShape = -1 };
    struct Sound {
        int number = 0;
        const ContentNode *told = nullptr;
        int use = NoShape; ///< how shapes play it
        bool isNamed = false; ///< people choose it by its name, as for a transition
    };
    Sound *soundAt(int index);
    Sound &soundFor(const ContentNode *told, int use);
    void readPictures(const ContentNode &pictures);
    /// Its number, from 1 on.
    int storePicture(const PictureRecord &record);
    bool isStored(const zbase::ByteSourcePtr &part, const QByteArray &stored);
    uint32_t addLink(const QString &target, const QString &place, const QString &shown, const QString &tip = {});

    std::vector<zbase::ByteSourcePtr> m_apart; ///< what small packages name by its place here
    std::vector<PictureRecord> m_pictures;
    int64_t m_size = 0; ///< of all pictures
    std::vector<Entry> m_pictureList;
    std::vector<int> m_pictureNumbers;
    struct KnownPicture {
        zbase::ByteSourcePtr source;
        QByteArray id;
    };
    QHash<QPair<int64_t, uint32_t>, KnownPicture> m_knownPictures; ///< of those in small packages, by size and checksum
    QByteArray m_pieces;
    RecordWriter m_objects, m_bullets, m_tips;
    const std::function<uint32_t(const QByteArray &)> m_store;
    struct {
        QByteArray storage, records;
        int64_t written = 0; ///< of all its copies
        uint32_t number = 0;
    } m_lastStored;
    struct {
        QByteArray stored;
        uint32_t checksum = 0;
    } m_lastSame;
    std::vector<int> m_soundNumbers;
    std::vector<Sound> m_sounds;
    std::vector<const ContentNode *> m_links;
    std::vector<std::pair<QString, QString>> m_linkTargets;
    QHash<uint32_t, QByteArray> m_aboutLinks; ///< by number
    uint32_t m_lastObject = 0; ///< sounds, too
};

/// The markup of a small package; empty when that needs parts of its own.
QByteArray pieceOf(const QByteArray &package);

}
