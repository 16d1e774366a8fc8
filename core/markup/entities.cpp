#include "core/markup/entities.h"

#include "core/base/attribute_count.h"
#include "core/markup/xml_reader.h"

#include <algorithm>
#include <iterator>

QString xml::withoutEntities(const QByteArray &markup)
{
    const Reader reader(markup);
    const QByteArray &document = reader.document();
    return document.contains("<!ENTITY") || !hasFewAttributes(document) ? QString() : QString::fromUtf8(document);
}

QByteArray xml::withoutComments(const QByteArray &markup)
{
    constexpr struct {
        const char *begin, *end;
    } kinds[] = { { "<!--", "-->" }, { "<![CDATA[", "]]>" }, { "<?", "?>" } };
    QByteArray plain;
    int copied = 0;
    for (int at = markup.indexOf('<', 1); at > 0; at = markup.indexOf('<', at + 1)) { // the declaration stays
        const char *const begin = markup.constData() + at;
        const auto kind = std::find_if(std::begin(kinds), std::end(kinds), [begin](const auto &each) { return qstrncmp(begin, each.begin, qstrlen(each.begin)) == 0; });
        if (kind == std::end(kinds))
            continue;
        const int inner = at + int(qstrlen(kind->begin)), end = markup.indexOf(kind->end, inner);
        if (end < 0)
            break;
        plain += markup.mid(copied, at - copied);
        if (kind->begin[2] == '[')
            plain += QString::fromUtf8(markup.mid(inner, end - inner)).toHtmlEscaped().toUtf8();
        copied = end + int(qstrlen(kind->end));
        at = copied - 1;
    }
    return copied ? plain + markup.mid(copied) : markup;
}
