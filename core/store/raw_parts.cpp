/*
 * Keeps a list of parts behind a shared pointer that is null while there are none. Readers go
 * through parts(), which answers a static empty list for null; writers reach the list through the
 * non-const pointer, which copies it first if others share it.
 */
#include "core/store/raw_parts.h"

#include <algorithm>

namespace zav {

struct RawParts::Data : QSharedData {
    std::vector<Part> parts;
};

static bool isSameBytes(const zbase::ByteSourcePtr &a, const zbase::ByteSourcePtr &b)
{
    // Two null sources are equal, one null and one real source are not; contents are compared only
    // for two different real ones.
    return a == b || (a && b && zbase::isSameContent(*a, *b));
}

bool operator==(const RawParts::Part &a, const RawParts::Part &b)
{
    return a.owner == b.owner && a.name == b.name && a.contentType == b.contentType && a.isLink == b.isLink && isSameBytes(a.bytes, b.bytes);
}

// These are defined here because copying and destroying the pointer needs the complete Data.
RawParts::RawParts() = default;
RawParts::RawParts(const RawParts &other) = default;
RawParts::RawParts(RawParts &&other) noexcept = default;
RawParts &RawParts::operator=(const RawParts &other) = default;
RawParts &RawParts::operator=(RawParts &&other) noexcept = default;
RawParts::~RawParts() = default;

bool RawParts::isEmpty() const
{
    return !d || d->parts.empty();
}

const std::vector<RawParts::Part> &RawParts::parts() const
{
    static const std::vector<Part> none;
    return d ? d->parts : none;
}

void RawParts::append(Part part)
{
    if (!d)
        d = new Data;
    d->parts.push_back(std::move(part));
}

const RawParts::Part *RawParts::find(const QString &owner, const QString &name) const
{
    for (const Part &part : parts()) {
        if (part.owner == owner && part.name == name)
            return &part;
    }
    return nullptr;
}

void RawParts::remove(const QString &owner, const QString &name)
{
    // The const search keeps a shared list from being copied when nothing matches.
    if (!find(owner, name))
        return;
    auto &parts = d->parts;
    // Every match goes, not just the first one that find() would answer.
    parts.erase(std::remove_if(parts.begin(), parts.end(),
                    [&](const Part &part) { return part.owner == owner && part.name == name; }),
        parts.end());
    // This frees the list that `parts` refers to, so nothing may use it afterwards.
    if (parts.empty())
        d = nullptr;
}

}
