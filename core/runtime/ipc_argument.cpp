/*
 * Turns a method name, a list and a map of texts into bytes and back. A field is a type byte, a
 * number of two bytes and the value; Stop ends them, and counts and lengths take four bytes. write
 * puts out fields 1 to 3 in order, while read takes them in whatever order they come, passes over
 * others with skip and asks for all three. Reader checks bounds in take and remembers a failure,
 * so read can test for it at the end.
 */
#include "core/runtime/ipc_argument.h"

#include <cstdint>
#include <ostream>

namespace {

enum Type : uint8_t { Stop = 0, Bool = 2, Byte = 3, Double = 4, I16 = 6, I32 = 8, I64 = 10, Text = 11, Struct = 12, Map = 13, Set = 14, List = 15 };

class Writer {
public:
    std::string bytes;

    void number(uint32_t value, int size)
    {
        // The highest byte goes first: 258 in two bytes becomes 1, then 2.
        while (size--)
            bytes += char(value >> (8 * size));
    }
    void field(Type type, uint32_t id)
    {
        number(type, 1);
        number(id, 2);
    }
    void text(const std::string &value)
    {
        number(uint32_t(value.size()), 4);
        bytes += value;
    }
};

class Reader {
public:
    explicit Reader(const std::string &bytes)
        : m_at(bytes.data())
        , m_end(m_at + bytes.size())
    {
    }
    /// What is wrong with the bytes shows at the end, everything is empty from there on.
    bool failed() const { return m_failed; }
    uint32_t number(int size)
    {
        uint32_t value = 0;
        // After a failure take gives null and the answer is 0. As a type that is Stop, which ends
        // the loops over fields, too.
        for (const char *byte = take(size_t(size)); byte && size--; ++byte)
            value = value << 8 | uint8_t(*byte);
        return value;
    }
    std::string text()
    {
        const size_t size = number(4);
        // The length is checked against what is left before the string is made, so a wrong one
        // doesn't lead to a huge allocation.
        const char *begin = take(size);
        return begin ? std::string(begin, size) : std::string();
    }
    void skip(int type, int depth = 0)
    {
        constexpr int Deepest = 64;
        // A struct within a struct costs three bytes and one more call of skip. The limit keeps
        // deeply nested input from using up the stack: depth 64 still passes, 65 fails.
        if (depth > Deepest)
            m_failed = true;
        switch (m_failed ? Stop : type) {
        case Stop: break;
        case Bool: case Byte: take(1); break;
        case I16: take(2); break;
        case I32: take(4); break;
        case I64: case Double: take(8); break;
        case Text: text(); break;
        case Struct:
            while (const int field = int(number(1))) {
                // The field's number, which doesn't matter when its value is passed over.
                take(2);
                skip(field, depth + 1);
            }
            break;
        case Map: {
            const int key = int(number(1)), value = int(number(1));
            for (uint32_t count = number(4); count-- && !m_failed;) {
                skip(key, depth + 1);
                skip(value, depth + 1);
            }
            break;
        }
        case Set: case List: {
            const int element = int(number(1));
            for (uint32_t count = number(4); count-- && !m_failed;)
                skip(element, depth + 1);
            break;
        }
        default: m_failed = true;
        }
    }

private:
    const char *take(size_t size)
    {
        // Compares with what is left instead of moving m_at first, as a pointer past the end of
        // the bytes must not even be formed.
        m_failed = m_failed || size > size_t(m_end - m_at);
        const char *begin = m_at;
        m_at += m_failed ? 0 : size;
        return m_failed ? nullptr : begin;
    }

    const char *m_at, *const m_end;
    bool m_failed = false;
};

}

std::string zdc::ZdcIpcArg::write() const
{
    Writer out;
    out.field(Text, 1);
    out.text(method);
    out.field(List, 2);
    out.number(Text, 1);
    out.number(uint32_t(argList.size()), 4);
    for (const std::string &argument : argList)
        out.text(argument);
    out.field(Map, 3);
    out.number(Text, 1);
    out.number(Text, 1);
    out.number(uint32_t(argMap.size()), 4);
    for (const auto &[key, value] : argMap) {
        out.text(key);
        out.text(value);
    }
    out.number(Stop, 1);
    return out.bytes;
}

bool zdc::ZdcIpcArg::read(const std::string &bytes)
{
    Reader in(bytes);
    int seen = 0;
    while (const int type = int(in.number(1))) {
        const uint32_t id = in.number(2);
        if (id == 1 && type == Text) {
            method = in.text();
        } else if (id == 2 && type == List) {
            argList.clear();
            in.number(1);
            // Nothing is reserved for the count, which may be wrong. The loop ends after the first
            // text that isn't there, and read then answers false.
            for (uint32_t count = in.number(4); count-- && !in.failed();)
                argList.push_back(in.text());
        } else if (id == 3 && type == Map) {
            argMap.clear();
            // The types of key and value, one byte each, read past together.
            in.number(2);
            for (uint32_t count = in.number(4); count-- && !in.failed();) {
                // The key needs its own statement: in an assignment the right side is evaluated
                // first, and the value would be read before the key.
                const std::string key = in.text();
                argMap[key] = in.text();
            }
        } else {
            in.skip(type);
            // Leaves seen alone. A known number with another type ends up here as well and so
            // counts as absent.
            continue;
        }
        seen |= 1 << id;
    }
    // Bits 1, 2 and 3 stand for the fields of these numbers: 2 + 4 + 8. When the answer is false,
    // the members may already have been changed in part.
    return !in.failed() && seen == 0b1110;
}

void zdc::ZdcIpcArg::printTo(std::ostream &out) const
{
    const char *separator = "";
    out << "ZdcIpcArg(method=" << method << ", argList=[";
    for (const std::string &argument : argList) {
        out << separator << argument;
        separator = ", ";
    }
    out << "], argMap={";
    separator = "";
    for (const auto &[key, value] : argMap) {
        out << separator << key << ": " << value;
        separator = ", ";
    }
    out << "})";
}
