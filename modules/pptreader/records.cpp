/*
 * Walks the records of a binary presentation. Each step reads a header of 8 bytes and jumps over
 * the contents, so siblings are found without looking inside them; tags are found by several such
 * searches, one within the other.
 */
#include "modules/pptreader/records.h"

#include "core/base/budget.h"

namespace ppt {

constexpr int kHeaderSize = 8;

// Callers make sure that 8 bytes are left. The length has to be read before the data pointer is
// taken, as reading moves the cursor to the contents.
static Record read(Cursor &cursor)
{
    Record record;
    record.instance = cursor.u16() >> 4;
    record.type = cursor.u16();
    record.size = cursor.length();
    record.data = cursor.data();
    cursor.skip(record.size);
    return record;
}

std::vector<Record> Record::children() const
{
    std::vector<Record> records;
    Cursor rest = cursor();
    while (rest.left() >= kHeaderSize)
        records.push_back(read(rest));
    // 250 records ask for 2, fewer than 100 for 0. A refusal gives an empty list, not a shorter
    // one.
    return Budget::take(int64_t(records.size() / kRecordsOfStep)) ? records : std::vector<Record>();
}

Record Record::find(int type, int instance) const
{
    Cursor rest = cursor();
    // Counting from 1 makes the hundredth record the first that costs something.
    for (size_t passed = 1; rest.left() >= kHeaderSize; ++passed) {
        const Record record = read(rest);
        if (passed % kRecordsOfStep == 0 && !Budget::take(1))
            break;
        if (record.type == type && (instance < 0 || record.instance == instance))
            return record;
    }
    return {};
}

QString Record::string() const
{
    // An odd last byte is dropped.
    QString text(size / 2, Qt::Uninitialized);
    if (!text.isEmpty())
        memcpy(text.data(), data, size_t(text.size()) * 2);
    return text;
}

Record recordAt(const QByteArray &stream, uint32_t offset)
{
    // Comparing first keeps the subtraction from wrapping. In a stream of 100 bytes, 92 is the
    // last offset accepted.
    if (offset > uint32_t(stream.size()) || uint32_t(stream.size()) - offset < uint32_t(kHeaderSize))
        return {};
    Cursor cursor(stream.constData() + offset, stream.size() - int(offset));
    return read(cursor);
}

Record taggedRecord(const Record &owner, const char *tag)
{
    for (const Record &entry : owner.find(RtProgTags).children()) {
        if (entry.type == RtProgBinaryTag && entry.find(RtString).string() == QLatin1String(tag))
            return entry.find(RtBinaryTagData);
    }
    return {};
}

Record taggedBytes(const Record &owner, const char *tag)
{
    const Record found = taggedRecord(owner, tag);
    Cursor c = found.cursor();
    const Record own = c.left() >= kHeaderSize ? read(c) : Record();
    return own.type == RtOwnBytes ? own : found; // older files have them without a header
}

}
