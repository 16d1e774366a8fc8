#pragma once
#include <QByteArray>
#include <QHash>

#include <vector>

namespace binary_rw {

/// Named values in a compact block: each name is stored once, with its type, in front of the values that use it.
class BinWriter {
public:
    enum Type : uint16_t { Int16 = 3, Int32 = 5, Float = 9, Bool = 11, Array = 20 };

    void writeInt(const char *name, int32_t value); ///< two bytes where they do
    void writeFloat(const char *name, float value);
    void writeBool(const char *name, bool value);
    void writeText(const char *name, const QByteArray &text); ///< as an array of its bytes
    /// The block; the writer starts anew.
    QByteArray takeBuffer();

private:
    void open(const char *name, Type type);

    QByteArray m_header, m_payload;
    QHash<QByteArray, uint16_t> m_names; ///< with their type
};

/// For tests and whoever gets such a block: the values in order, one on each line.
QByteArray readable(const QByteArray &block);

}
