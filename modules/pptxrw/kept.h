#pragma once
// What files hold and no model knows, on the records of pages and of the document.
#include "core/markup/dml.h"
#include "core/store/atom.h"
#include "core/store/raw_parts.h"

#include <QSet>

#include <functional>

struct IKTags;

namespace pptxrw {

/// The record behind an object; null when it has none.
zav::KDTDAtom *recordOf(IUnknown *object);

/// The record gets what was kept while `read` ran.
template <class Read> void withRawParts(dml::ReadContext &c, zav::KDTDAtom *record, Read read)
{
    zav::RawParts raw = record ? record->rawParts() : zav::RawParts();
    zav::RawParts *const outer = std::exchange(c.raw, &raw);
    read();
    c.raw = outer;
    if (record && !raw.isEmpty())
        record->setRawParts(raw);
}

/// With the namespaces that all parts of presentations use.
void startRoot(xml::Writer &, const char *element);

/// Under the name of the element, which writeAttributes wants again.
void keepAttributes(dml::ReadContext &, const char *element, std::initializer_list<const char *> names);
/// All but those.
void writeAttributes(dml::WriteContext &, const char *element, std::initializer_list<const char *> except = {});
QString keptAttribute(const dml::WriteContext &, const char *element, const char *name);
/// The slide of a link to another presentation as "0,3,Title", from its action; empty when that says nothing of one.
QString placeInOtherPresentation(const QString &action);

/// An element at a place that also has its name: "page/extLst".
void keepNamed(dml::ReadContext &, const xml::Children &, const char *place);

void writeExtensions(dml::WriteContext &, const char *place);

/// p:custDataLst: tags, and data of other programs.
void readCustomData(dml::ReadContext &, const char *place, const std::function<IKTags *()> &createTags);
void writeCustomData(dml::WriteContext &, const char *place, const IKTags *tags);

/// The parts that the present one leads to without saying so in its markup, except those of known types.
void keepOtherParts(dml::ReadContext &, const char *const *known, size_t count);
template <size_t N> void keepOtherParts(dml::ReadContext &c, const char *const (&known)[N])
{
    keepOtherParts(c, known, N);
}

/// The macros that come along with a page.
QString macrosWith(const opc::Package &, const QString &part);

/// Of the published format, as opposed to a later type of the same name.
bool isStandard(const opc::Relationship &, const char *type);
/// Whether such a way leads from the part or from what hangs on it; pages are for themselves. seen: where nobody needs to look again.
using IsWay = std::function<bool(const opc::Relationship &)>;
bool hasWay(const opc::Package &, const QString &part, const IsWay &isWanted, QSet<QString> &seen);
/// Whether the part, or what hangs on it, shows files that lie outside.
bool showsFiles(const opc::Package &, const QString &part);

/// Some programs know only the themes of masters. For them, slides with a theme of their own follow copies of their layout and
/// its master, whose parts are named by this pattern after the original and a number.
const QString kCopyForTheme = QStringLiteral("%1-own%2.xml");
bool isNamedAsCopy(const QString &part);
/// The original of such a copy; else the part itself.
QString originalDesign(const opc::Package &, const QString &part);

}
