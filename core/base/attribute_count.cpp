/*
 * Goes through the markup once without building a tree and gives up at the first count above 2000.
 * Comments and CDATA sections are skipped, as quotes in them are no attributes.
 */
#include "core/base/attribute_count.h"

bool hasFewAttributes(const QByteArray &markup)
{
    constexpr int Most = 2000;
    const auto isAt = [&markup](int at, const char *text) { return qstrncmp(markup.constData() + at, text, qstrlen(text)) == 0; };
    int declared = 0; // elements get these, too
    for (int at = markup.indexOf('<'); at >= 0; at = markup.indexOf('<', at)) {
        const char *end = isAt(at, "<!--") ? "-->" : isAt(at, "<![CDATA[") ? "]]>" : nullptr;
        if (end && (at = markup.indexOf(end, at)) < 0)
            return true;
        if (end)
            continue;
        int own = 0, &count = isAt(at, "<!ATTLIST") ? declared : own;
        char quote = 0;
        // A '>' between quotes doesn't end the tag: <a b="x>y"> is one element with one attribute.
        for (++at; at < markup.size() && (quote || markup[at] != '>'); ++at) {
            const char c = markup[at];
            if (quote)
                quote = c == quote ? 0 : quote;
            else if (c == '"' || c == '\'')
                quote = ++count > Most ? 0 : c;
            if (count > Most)
                return false;
        }
    }
    return true;
}
