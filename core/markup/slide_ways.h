#pragma once
#include "core/markup/dml.h"

#include <functional>
#include <memory>

namespace dml {

/// Hosts of documents with slides: by this, links in kept markup find their slide again when it is written elsewhere.
class SlideWays {
public:
    virtual int slideNumber(const QString &) { return 0; } ///< of that part or address; 0: it is no slide of ours
    virtual QString slidePart(int) { return {}; } ///< where the slide is written; empty when it isn't
    virtual QString slideAddress(int) { return {}; } ///< tells then which one is meant; empty when it is gone
    virtual int slideId(int, int known) { return known; } ///< the number that the file gives the slide; 0: it isn't written

protected:
    ~SlideWays() = default;
};

/// As the other one, with links to slides.
void keepRelationship(const ReadContext &, const QString &id, const QString &place, zav::RawParts &raw);

/// For markup that is read again before it reaches a file: its links stay what they are. Slides are named by their numbers.
/// Null members for documents without links, and in programs that don't register any.
struct LinkHosts {
    std::unique_ptr<ReadHost> reader;
    std::unique_ptr<WriteHost> writer; ///< writes links, and for those who only compare what else people change
};
LinkHosts linkHostsOf(const drawing::AbstractShape *);
void setLinkHostMaker(std::function<LinkHosts(const drawing::AbstractShape *)> maker);

}
