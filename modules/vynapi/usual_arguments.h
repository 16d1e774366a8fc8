#pragma once
#include "core/base/variant.h"

#include <vector>

namespace script {

struct Member;
class Interface;

/// Macros that were written for other programs give some members their arguments in another order, told by their number and
/// kind. Puts them in ours, and answers the member that is meant.
const Member *memberMeant(const Interface *face, const Member *called, std::vector<KVariant> *arguments);

}
