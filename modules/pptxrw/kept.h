#pragma once
// What files hold and no model knows, on the records of pages and of the document.
#include "core/markup/dml.h"
#include "core/store/atom.h"
#include "core/store/raw_parts.h"

namespace pptxrw {

/// The record gets what was kept while `read` ran.
template <class Read>
void withRawParts(dml::ReadContext &c, zav::KDTDAtom *record, Read read)
{
    zav::RawParts raw = record ? record->rawParts() : zav::RawParts();
    zav::RawParts *const outer = std::exchange(c.raw, &raw);
    read();
    c.raw = outer;
    if (record && !raw.isEmpty())
        record->setRawParts(raw);
}

/// Under "attributes" and the name of the element.
void keepAttributes(dml::ReadContext &, std::initializer_list<const char *> names);
/// An element with all the forms that its writer gave it.
void keepWhole(dml::ReadContext &, const xml::Children &, const char *place);
/// The parts that the present one leads to without saying so in its markup, except those of known types.
void keepOtherParts(dml::ReadContext &, const char *const *known, size_t count);
template <size_t N>
void keepOtherParts(dml::ReadContext &c, const char *const (&known)[N])
{
    keepOtherParts(c, known, N);
}

}
