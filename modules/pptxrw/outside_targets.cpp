/*
 * Translates between link targets as files spell them and the addresses that people and scripts
 * see, in both directions, for links and for programs to run. The original spelling can be kept
 * beside a link with keepTarget, and keptTarget finds it again for writing.
 */
#include "modules/pptxrw/outside_targets.h"

#include "core/base/files.h"
#include "core/base/link_address.h"
#include "modules/pptxrw/kept.h"
#include "vyn/model/records/hyperlinks.h"

#include <QUrl>

namespace pptxrw {

const QString kTarget = QStringLiteral("hlink/target");
const QLatin1String kOfThisComputer("file:///");

/// People typed it; only what no address may have changes.
static QString typed(const QString &path)
{
    // Percent signs stay as they are, so this is no full encoding: "My file#2.txt" becomes
    // "My%20file%232.txt", and asTyped turns just these two back.
    return QString(path).replace(QLatin1Char(' '), QLatin1String("%20")).replace(QLatin1Char('#'), QLatin1String("%23"));
}

static QString asTyped(const QString &address)
{
    return QString(address).replace(QLatin1String("%20"), QLatin1String(" ")).replace(QLatin1String("%23"), QLatin1String("#"));
}

/// Only what a document shows may begin at people's home, which a stranger needn't know: see guessedLink. Clicks lead nowhere so.
static QString clickedPath(const QString &target) { return isGuessedLink(target) ? QUrl(target).path() : pathOfLink(target); }

LinkedPlace linkOfTarget(const QString &target, const QString &action)
{
    const int hash = target.indexOf(QLatin1Char('#'));
    // The action counts only if the target has no "#" of its own; otherwise the place in the
    // target wins.
    if (hash < 0 && !placeInOtherPresentation(action).isEmpty())
        return { clickedPath(target), placeInOtherPresentation(action) };
    const LinkedPlace link { target.left(hash), hash < 0 ? QString() : target.mid(hash + 1) };
    // People and scripts know files by their names.
    if (!leadsToFile(link.address))
        return link;
    const QString path = clickedPath(link.address);
    // An unchanged path means that pathOfLink had nothing to decode, so the two signs that typed()
    // encodes are turned back here.
    return { path == link.address ? asTyped(path) : path, pathOfLink(link.place) }; // "C:\My%20files" is no path here
}

QString targetOfLink(const LinkedPlace &link)
{
    // Addresses that lead to no file stay untouched. Paths from the root become proper file links,
    // and relative or foreign ones only lose their spaces and "#", which would otherwise start the
    // place.
    const QString address = !leadsToFile(link.address)              ? link.address
                          : link.address.startsWith(QLatin1Char('/')) ? linkToFile(link.address)
                                                                      : typed(link.address);
    return link.place.isEmpty() ? address : address + QLatin1Char('#') + QString(link.place).replace(QLatin1Char(' '), QLatin1String("%20"));
}

QString programOfTarget(const QString &target)
{
    const QString path = clickedPath(target);
    return path.startsWith(kOfThisComputer) ? QUrl::fromPercentEncoding(path.mid(kOfThisComputer.size()).toUtf8()) : path;
}

QString targetOfProgram(const QString &program)
{
    // A drive letter with its colon looks like the scheme of an address but lacks "://", which
    // tells "C:\a.exe" from a web address.
    const bool isOfOtherSystem = isAddress(program) && !program.contains(QLatin1String("://"));
    return isOfOtherSystem ? kOfThisComputer + typed(program) : linkToFile(program);
}

void keepTarget(dml::ReadContext &c, const QString &target)
{
    // The target is stored as the name of the part and the bytes stay empty. keptTarget relies on
    // this and returns the name of the first entry it finds.
    if (!target.isEmpty())
        c.raw->append({ kTarget, target, {}, zbase::byteSource({}) });
}

QString keptTarget(const dml::WriteContext &c)
{
    for (const zav::RawParts::Part &part : c.raw->parts()) {
        if (part.owner == kTarget)
            return part.name;
    }
    return {};
}

}
