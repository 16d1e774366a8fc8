#pragma once
class AbstractModel;

/// Gives the copy of a shape what a presentation keeps beside it: actions and links, also inside groups. What came from
/// another presentation gets fonts, links, tags and media of its new one. Both shapes lie on pages.
void completeCopy(const AbstractModel *source, AbstractModel *copy);
