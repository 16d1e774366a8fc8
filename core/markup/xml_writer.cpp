/*
 * Builds a UTF-8 document in one byte array as the calls come in. The newest tag stays without its
 * closing bracket so that attributes can still follow; the next element, text, raw markup or end
 * closes it first. Names of open elements wait on a stack, from which end takes the last and which
 * finish empties. Markup from elsewhere is tested for readability before it goes in.
 */
#include "core/markup/xml_writer.h"

#include "core/markup/xml_reader.h"

#include <algorithm>
#include <cstring>

namespace xml {

Writer::Writer()
{
    m_out = "<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"yes\"?>\n";
}

void Writer::closeTag()
{
    if (m_tag == Tag::Start)
        m_out += '>';
    else if (m_tag == Tag::Empty)
        m_out += "/>";
    m_tag = Tag::None;
}

Writer &Writer::start(const char *name)
{
    closeTag();
    // Taken after the parent's tag was closed, so cancel cuts off just the new element. Only the
    // newest start is remembered.
    m_lastStart = m_out.size();
    m_out.append('<').append(name);
    m_open.push_back(name);
    m_tag = Tag::Start;
    return *this;
}

Writer &Writer::empty(const char *name)
{
    closeTag();
    m_out.append('<').append(name);
    m_tag = Tag::Empty;
    return *this;
}

void Writer::end()
{
    const char *name = m_open.back();
    m_open.pop_back();
    // Made an empty tag after the fact: start("a") and end() give "<a/>".
    if (m_tag == Tag::Start) { // nothing came in between
        m_tag = Tag::Empty;
        closeTag();
        return;
    }
    closeTag();
    m_out.append("</").append(name).append('>');
}

void Writer::cancel()
{
    m_out.truncate(m_lastStart);
    m_open.pop_back();
    m_tag = Tag::None;
}

void Writer::takeBack(int size)
{
    // The stack of open elements is left alone, so the same ones must be open now as were at that
    // size.
    m_out.truncate(size);
    m_tag = Tag::None;
}

Writer &Writer::attribute(const char *name, const char *value)
{
    m_out.append(' ').append(name).append("=\"").append(value).append('"');
    return *this;
}

Writer &Writer::attribute(const char *name, const QString &value)
{
    m_out.append(' ').append(name).append("=\"");
    append(value, true);
    m_out += '"';
    return *this;
}

Writer &Writer::attribute(const char *name, int64_t value)
{
    return attribute(name, QByteArray::number(qlonglong(value)).constData());
}

void Writer::text(const QString &text)
{
    closeTag();
    append(text, false);
}

/// Whether it can be read again wherever it will stand. A page ends for readers where names or elements go on without end, and with it people's own words.
static bool isReadableAnywhere(const QByteArray &markup)
{
    constexpr int Usual = 150, Room = 100; // of names and elements around it
    constexpr int Longest = 8 << 20; // other programs read no longer words
    for (int at = 0, end = 0; markup.size() > Longest && at < markup.size(); at = end + 1) {
        end = at;
        while (end < markup.size() && markup[end] != '"' && markup[end] != '<')
            ++end;
        if (end - at > Longest)
            return false;
    }
    static constexpr const char *kSigns[] = { "&amp;", "&lt;", "&gt;", "&quot;", "&apos;", "&#" };
    // A reference such as "&#65;" passes, "&e;" does not.
    for (int at = markup.indexOf('&'); at >= 0; at = markup.indexOf('&', at + 1)) {
        if (std::none_of(std::begin(kSigns), std::end(kSigns), [&](const char *sign) { return !std::strncmp(markup.constData() + at, sign, std::strlen(sign)); }))
            return false; // a name that only its own file explained
    }
    // With few end tags and declarations the trial below is spared.
    if (markup.count("</") < Usual && markup.count("xmlns") < Usual)
        return true;
    QByteArray around;
    // One namespace and one level each, as a page might have around the markup.
    for (int i = 0; i < Room; ++i)
        around += "<a xmlns:around" + QByteArray::number(i) + "=\"a\">";
    around += markup + QByteArray("</a>").repeated(Room);
    Reader reader(around);
    if (reader.readRoot())
        reader.skip();
    return !reader.failed();
}

bool Writer::raw(const QByteArray &fragment)
{
    // Refused before the open tag is closed, so attributes can still follow after a false.
    if (!isReadableAnywhere(fragment))
        return false;
    closeTag();
    m_out += fragment;
    return true;
}

void Writer::append(const QString &text, bool inAttribute)
{
    QByteArray utf8 = text.toUtf8();
    if (text.contains(QChar(0xFFFE)) || text.contains(QChar(0xFFFF))) // not allowed in XML either
        utf8.replace("\xEF\xBF\xBE", "").replace("\xEF\xBF\xBF", "");
    // Readers turn a bare tab or line break in an attribute into a blank, and a bare carriage
    // return into a line break anywhere, so these are written as numbers. The bytes of longer
    // UTF-8 characters lie above the blank once taken as unsigned, and pass as they are.
    for (const char c : utf8) {
        switch (c) {
        case '&': m_out += "&amp;"; break;
        case '<': m_out += "&lt;"; break;
        case '>': m_out += "&gt;"; break;
        case '"': m_out += inAttribute ? "&quot;" : "\""; break;
        case '\n': m_out += inAttribute ? "&#10;" : "\n"; break;
        case '\t': m_out += inAttribute ? "&#9;" : "\t"; break;
        case '\r': m_out += "&#13;"; break;
        default:
            // Other control characters have no form in XML; no reader would open the file.
            if (uint8_t(c) >= ' ')
                m_out += c;
        }
    }
}

QByteArray Writer::finish()
{
    while (!m_open.empty())
        end();
    closeTag();
    return m_out;
}

}
