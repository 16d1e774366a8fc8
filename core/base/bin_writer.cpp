/*
 * Builds a block from two strings that grow side by side: the header gets a definition when a name
 * is first used with a type, the payload gets an id and a value on each write. The function
 * readable() goes the other way, loading the definitions into a table and decoding the payload
 * with it. Numbers are little-endian on any machine.
 */
#include "core/base/bin_writer.h"

#include <QtEndian>

namespace binary_rw {

template <class T> static void append(QByteArray &to, T value)
{
    const T little = qToLittleEndian(value);
    to.append(reinterpret_cast<const char *>(&little), sizeof little);
}

void BinWriter::open(const char *name, Type type)
{
    QByteArray key(name);
    key.truncate(255); // its length has one byte
    // The type is part of the key, so "a" written as 5 and then as 70000 gets two ids. A new entry
    // starts as 0, which means not yet defined; it already counts in size(), so the first id is 1.
    uint16_t &id = m_names[key + '\0' + char(type)];
    if (!id) {
        id = uint16_t(m_names.size());
        append(m_header, id);
        append(m_header, uint8_t(key.size()));
        m_header += key;
        append(m_header, uint16_t(type));
    }
    append(m_payload, id);
}

void BinWriter::writeInt(const char *name, int32_t value)
{
    // 70000 cut to 16 bits is 4464, which differs, so it takes four bytes; -32768 to 32767 take
    // two.
    const bool isShort = value == int16_t(value);
    open(name, isShort ? Int16 : Int32);
    if (isShort)
        append(m_payload, int16_t(value));
    else
        append(m_payload, value);
}

void BinWriter::writeFloat(const char *name, float value)
{
    open(name, Float);
    uint32_t bits;
    memcpy(&bits, &value, sizeof bits);
    append(m_payload, bits);
}

void BinWriter::writeBool(const char *name, bool value)
{
    open(name, Bool);
    append(m_payload, uint8_t(value));
}

void BinWriter::writeText(const char *name, const QByteArray &text)
{
    open(name, Array);
    append(m_payload, uint32_t(text.size()));
    // An empty text ends after its zero length, without an element type. The reader relies on
    // this.
    if (text.isEmpty())
        return;
    append(m_payload, uint16_t(Bool)); // one byte each
    m_payload += text;
}

QByteArray BinWriter::takeBuffer()
{
    QByteArray block;
    // The count must be taken before the reset below, which also forgets the names, so the next
    // block defines them again from id 1.
    append(block, uint16_t(m_names.size()));
    block += m_header + m_payload;
    *this = {};
    return block;
}

namespace {

/// Gives zeros behind the end.
struct Reader {
    template <class T> T take()
    {
        T value {};
        // Copies just the bytes that are left into a zeroed value: a single remaining byte 5 read
        // as uint16_t gives 5.
        const int size = std::min(int(sizeof value), rest.size());
        memcpy(&value, rest.constData(), size_t(size));
        rest.remove(0, int(sizeof value));
        return qFromLittleEndian(value);
    }
    QByteArray bytes(int count)
    {
        const QByteArray taken = rest.left(count);
        rest.remove(0, count);
        return taken;
    }
    QByteArray rest;
};

}

QByteArray readable(const QByteArray &block)
{
    Reader reader { block };
    QHash<uint16_t, QPair<QByteArray, uint16_t>> names;
    for (int left = reader.take<uint16_t>(); left > 0 && !reader.rest.isEmpty(); --left) {
        const auto id = reader.take<uint16_t>();
        const QByteArray name = reader.bytes(reader.take<uint8_t>());
        names[id] = { name, reader.take<uint16_t>() };
    }
    QByteArray text;
    while (!reader.rest.isEmpty()) {
        // An unknown id yields an empty name and type 0, which matches no case. Each round still
        // uses up its id, so the loop ends.
        const auto [name, type] = names.value(reader.take<uint16_t>());
        text += name + '=';
        switch (type) {
        case BinWriter::Int16: text += QByteArray::number(reader.take<int16_t>()); break;
        case BinWriter::Int32: text += QByteArray::number(reader.take<int32_t>()); break;
        case BinWriter::Bool: text += reader.take<uint8_t>() ? "true" : "false"; break;
        case BinWriter::Float: {
            const auto bits = reader.take<uint32_t>();
            float value;
            memcpy(&value, &bits, sizeof value);
            text += QByteArray::number(double(value));
            break;
        }
        case BinWriter::Array:
            if (const int size = int(reader.take<uint32_t>())) {
                reader.take<uint16_t>();
                text += reader.bytes(size);
            }
            break;
        }
        text += '\n';
    }
    return text;
}

}
