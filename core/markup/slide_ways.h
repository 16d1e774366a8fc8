#pragma once
#include "core/markup/dml.h"

namespace dml {

/// Hosts of documents with slides: by this, links in kept markup find their slide again when it is written elsewhere.
class SlideWays {
public:
    virtual int slideNumber(const QString &) { return 0; } ///< of that part; 0: it is no slide of ours
    virtual QString slidePart(int) { return {}; } ///< where the slide is written; empty when it is gone

protected:
    ~SlideWays() = default;
};

/// As the other one, with links to slides.
void keepRelationship(const ReadContext &, const QString &id, const QString &place, zav::RawParts &raw);

}
