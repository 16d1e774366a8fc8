#pragma once
// The parts beside a presentation that say what it is about, and its small preview.
#include "core/markup/dml.h"

class KPresentation;

namespace pptxrw {

/// The part that lists the slides, of all six kinds; empty in packages of other programs. Files of themes name another part first.
QString presentationPart(const opc::Package &);

/// The relationships of the package that are read here and written anew. Of several alike the last counts, and the others go:
/// file managers would show theirs.
bool isDocumentProperties(const opc::Relationship &);
void readDocumentProperties(const opc::Package &, KPresentation *);
/// `package` is the context of the package itself, whose relationships lead to them.
void writeDocumentProperties(dml::WriteContext &package, KPresentation *);

}
