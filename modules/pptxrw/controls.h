#pragma once
// Controls of other programs, such as buttons and text fields. Here they are pictures of themselves that have a name.
#include "core/markup/dml.h"

#include <vector>

namespace pptxrw {

/// At p:controls. Those without a picture of their own stay with the page, unseen.
void readControls(dml::ReadContext &, drawing::GroupShape *page);
/// Those from the first one on go below what people laid over them.
void orderControls(drawing::GroupShape *page, int first);
/// isOwnPage: the page's old drawing, to which they refer, comes along.
void writeControls(dml::WriteContext &, const std::vector<drawing::AbstractShape *> &shapes, bool isOwnPage);

}
