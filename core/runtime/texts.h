#pragma once
// Translated texts.
#include "core/base/types.h"

#include <QString>

namespace zrt {

/// The translation, else the source. The pointer stays valid and unchanged for the life of the process; any thread.
/// Domain, source and key are literals: the lookup remembers texts by their content.
const WCHAR *kCachedTr(const char *domain, const char *source, const char *key, int n = -1);
const char *kCachedTrUtf8(const char *domain, const char *source, const char *key, int n = -1);

/// Facts that change with the language, such as default fonts.
namespace l10n {
    QString getString(const QString &key, const QString & = {}, const QString &program = {});
}

}

/// A text in the user's language: names of steps in the undo list, and whatever else people read. The program's own words
/// lead to their translation.
struct NamedText {
    constexpr NamedText(const char *source = "")
        : source(source)
    {
    }

    const char *source;
    QString text() const { return QString::fromUtf16(characters()); }
    /// Stay valid.
    const WCHAR *characters() const { return zrt::kCachedTr("", source, ""); }
};
extern const NamedText _zav_TxTransDesc_API; ///< a step that a script or add-in made
