#pragma once
// Builds the records that binary presentations consist of.
#include <QByteArray>
#include <QString>

#include <vector>

namespace ppt {

/// The contents of a record, number by number.
class Bytes {
public:
    template <class T> Bytes &put(T value)
    {
        m_bytes.append(reinterpret_cast<const char *>(&value), int(sizeof value));
        return *this;
    }
    Bytes &u8(int value) { return put(uint8_t(value)); }
    /// Signed numbers are the same 16 bits.
    Bytes &u16(int value) { return put(uint16_t(value)); }
    Bytes &u32(uint32_t value) { return put(value); }
    Bytes &i32(double value) { return put(int32_t(qBound(-2147483648.0, value, 2147483647.0))); }
    Bytes &zeros(int count)
    {
        m_bytes.append(count, '\0');
        return *this;
    }
    /// Without an end.
    Bytes &text(const QString &text)
    {
        m_bytes.append(reinterpret_cast<const char *>(text.utf16()), text.size() * 2);
        return *this;
    }
    Bytes &bytes(const QByteArray &bytes)
    {
        m_bytes.append(bytes);
        return *this;
    }
    operator const QByteArray &() const { return m_bytes; }
    int size() const { return m_bytes.size(); }

private:
    QByteArray m_bytes;
};

/// Records one after the other, and inside each other.
class RecordWriter {
public:
    /// What follows until end() lies in this record.
    void start(int type, int instance = 0);
    void end();
    void add(int type, const QByteArray &contents, int instance = 0, int version = 0);
    /// One of the texts that a record has, told apart by their instance.
    void addText(const QString &text, int instance);
    /// Records that are finished.
    void addRaw(const QByteArray &records) { m_bytes += records; }

    bool isEmpty() const { return m_bytes.isEmpty(); }
    int size() const { return m_bytes.size(); }
    const QByteArray &records() const { return m_bytes; }

private:
    QByteArray m_bytes;
    std::vector<int> m_open;
};

}
