#pragma once
#include <QString>

namespace zav {
class RawParts;
}

/// People asked that saving the document names nobody. `document`: what it keeps.
bool staysNameless(const zav::RawParts &document);
void keepNames(zav::RawParts &document);
/// A built-in property that names people, by its name.
bool isPersonalProperty(const QString &name);
/// Who wrote all comments then.
constexpr char kNamelessAuthor[] = "Author", kNamelessInitials[] = "A";
