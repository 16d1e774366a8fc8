#include "core/markup/seen_links.h"

#include "core/base/link_address.h"
#include "core/markup/element.h"

#include <QHash>
#include <QUrl>

#include <algorithm>
#include <functional>

namespace dml {

using zav::RawParts;

namespace {

/// How markup names a link.
enum Naming { ShowsIt = 1, WaitsForClick = 2, WaitsForAnswer = 4 };
using Named = QHash<QString, int>; ///< by ids

void findNamed(const xml::Element &element, Named &named)
{
    static const QHash<QByteArray, int> waiting { { "hlinkClick", WaitsForClick }, { "hlinkHover", WaitsForClick }, { "hlinkMouseOver", WaitsForClick }, { "videoFile", WaitsForAnswer },
        { "audioFile", WaitsForAnswer }, { "quickTimeFile", WaitsForAnswer }, { "media", WaitsForAnswer }, { "oleObj", WaitsForAnswer }, { "externalData", WaitsForAnswer } };
    const int naming = waiting.value(element.name.mid(element.name.indexOf(':') + 1), ShowsIt);
    for (const auto &attribute : element.attributes)
        named[attribute.second] |= naming; // in old drawings, ids stand in attributes of any name
    for (const xml::Element &child : element.children)
        findNamed(child, named);
}

/// "place" of "place#rId3", where the markup stands that names it.
QString placeOf(const RawParts::Part &link) { return link.owner.left(link.owner.lastIndexOf(QLatin1Char('#'))); }

using IsAsked = std::function<bool(const RawParts::Part &link)>;

/// What the markup around some links names, by the places of these.
class Namings {
public:
    Namings(const RawParts &kept, const IsAsked &isAsked)
    {
        for (const RawParts::Part &part : kept.parts()) {
            if (isAsked(part))
                m_places.insert(placeOf(part), {});
        }
        for (const RawParts::Part &part : kept.parts()) {
            if (const auto named = m_places.find(part.owner); named != m_places.end() && !part.isLink)
                findNamed(xml::Element::parse(part.bytes->read()), *named);
        }
    }
    int of(const RawParts::Part &link) const { return m_places.value(placeOf(link)).value(link.owner.section(QLatin1Char('#'), -1)); }

private:
    QHash<QString, Named> m_places;
};

}

RawParts withoutUnseenServers(const RawParts &kept)
{
    const auto isForClicks = [](const RawParts::Part &part) { return part.name.endsWith(QLatin1String("/hyperlink")); };
    // Those for clicks stay as they are wherever they lead, also to people's own files.
    const auto isAsked = [&isForClicks](const RawParts::Part &part) { return part.isLink && (isForClicks(part) || leadsOut(QString::fromUtf8(part.bytes->read()))); };
    const Namings namings(kept, isAsked);
    // Nobody finds links in other forms of a shape, nor in frames of unknown kinds: no list names them.
    const auto isUnknown = [&kept](const QString &place) {
        const auto isMarkup = [&place](const RawParts::Part &part) { return part.owner == place && !part.isLink && part.name.contains(QLatin1Char('/')); };
        const auto frame = std::find_if(kept.parts().begin(), kept.parts().end(), isMarkup);
        const bool isKnown = frame == kept.parts().end() || frame->name.endsWith(QLatin1String("/presentationml/2006/ole")) || frame->name.endsWith(QLatin1String("/chart"));
        return place.startsWith(QLatin1String("alternate")) || (place == QLatin1String("graphicData") && !isKnown);
    };
    const auto stays = [&](const RawParts::Part &link) {
        const int naming = namings.of(link);
        return isForClicks(link) ? naming == WaitsForClick : showsWhereItLeads(link.name) && naming == WaitsForAnswer && !isUnknown(placeOf(link));
    };
    RawParts left;
    for (const RawParts::Part &part : kept.parts()) {
        if (!isAsked(part) || stays(part))
            left.append(part);
    }
    return left;
}

bool asksServer(const RawParts &kept, const QString &place)
{
    const auto leadsToServer = [&place](const RawParts::Part &part) { return part.isLink && part.owner.startsWith(place) && leadsOut(QString::fromUtf8(part.bytes->read())); };
    const Namings namings(kept, leadsToServer); // once: a stranger's object may have thousands of links
    return std::any_of(kept.parts().begin(), kept.parts().end(), [&](const RawParts::Part &part) {
        const int naming = leadsToServer(part) ? namings.of(part) : 0;
        return naming && naming != WaitsForClick;
    });
}

bool isLoadable(const QString &address)
{
    const QString scheme = QUrl(address).scheme();
    return scheme == QLatin1String("http") || scheme == QLatin1String("https");
}

}
