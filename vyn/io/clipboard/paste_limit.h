#pragma once
#include "core/base/budget.h"

#include <QString>

#include <functional>

class QMimeData;

/// What one paste may bring in all its texts, as long as this lives: copied pages may hold a million lines. A book fits. One inside of
/// another shares what that has.
class PasteLimit {
public:
    explicit PasteLimit(const QMimeData *data);
    ~PasteLimit();
    PasteLimit(const PasteLimit &) = delete;

    /// How many of the letters may come in, from the first on. All where nothing is pasted.
    static int granted(const QString &text);
    /// One more paragraph may.
    static bool grantsParagraph();
    /// Letters that came in may lead there. Copied markup doesn't say where it lay, so a file beside the presentation isn't what it means, and pages
    /// may guess any other one.
    static bool grantsLink(const QString &address);

    /// Hears when something was left out.
    static std::function<void()> &onCut();

private:
    static bool take(int64_t steps);

    PasteLimit *const m_outer;
    const bool m_namesFiles;
    Budget m_budget;
};
