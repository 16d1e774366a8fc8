#pragma once
// Comments as newer programs write them: threads, in parts of another kind and with authors of their own.
#include "core/store/raw_parts.h"

#include <vector>

class QString;
struct ICommentAuthors;
struct ISlide;
namespace opc {
class Package;
class Relationships;
}

namespace pptxrw {

/// Adds those that `part`, a slide, leads to as ordinary comments. `main`: the part that knows their authors.
void readThreads(const opc::Package &package, const QString &main, const QString &part, ISlide *slide, ICommentAuthors *authors);

bool leadsToThreads(const opc::Relationships &ways);
/// All comments of these slides come from threads, and nobody has changed, added or removed one: they can go back as they were.
bool areThreadsAsRead(const std::vector<ISlide *> &slides);
/// What a page or the document keeps besides.
zav::RawParts withoutThreads(const zav::RawParts &raw);

}
