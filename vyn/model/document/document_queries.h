#pragma once
class QString;

/// The reference of a page leads to a file beside it: it is neither an address nor a full path.
bool isRelativeReference(const QString &reference);
