#pragma once
#include <cstdint>
#include <vector>

#include <QByteArray>
#include <QString>

namespace xml {

/// Writes UTF-8 without line breaks. Names are literals with their prefix and live as long as the writer.
///
///     w.start("a:ln").attribute("w", 12700);
///     w.empty("a:noFill");
///     w.end();
class Writer {
public:
    Writer();

    Writer &start(const char *name);
    Writer &empty(const char *name);
    void end();
    /// Takes the element back that was started last. Nothing may have been written inside.
    void cancel();

    /// Takes back all behind that size, which is complete in itself.
    void takeBack(int size);

    /// Attributes belong to the element started last.
    Writer &attribute(const char *name, const char *value);
    /// Without characters that XML writes otherwise.
    Writer &attribute(const char *name, const QByteArray &value) { return attribute(name, value.constData()); }
    Writer &attribute(const char *name, const QString &value);
    Writer &attribute(const char *name, int64_t value);
    Writer &attribute(const char *name, int value) { return attribute(name, int64_t(value)); }
    Writer &attribute(const char *name, bool value) { return attribute(name, value ? "1" : "0"); }

    void text(const QString &text);
    /// Markup that is complete in itself, such as what a reader kept. False where nobody could read the page behind it any more: then nothing is written.
    bool raw(const QByteArray &fragment);

    int size() const { return m_out.size(); } ///< bytes so far
    /// Ends all that is open.
    QByteArray finish();

private:
    void closeTag();
    void append(const QString &text, bool inAttribute);

    QByteArray m_out;
    std::vector<const char *> m_open;
    enum class Tag { None, Start, Empty } m_tag = Tag::None;
    int m_lastStart = 0;
};

}
