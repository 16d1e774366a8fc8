#pragma once
#include <QString>

/// A language by its old number and by its name today.
struct LanguageRow {
    int lcid;
    const char *name; ///< "en_US"
};
