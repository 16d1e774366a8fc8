#pragma once
#include <QChar>

#include <cstdint>

/// What the texts of strangers cost, in steps of a Budget. All of a text is laid out as soon as somebody sees it, which takes much
/// longer than to read it.
struct TxWork {
    static constexpr int64_t MostOfOneText = 1500000;
    static constexpr int64_t MostOfPage = 5 * MostOfOneText; ///< which is laid out alone
    static constexpr int Paragraph = 40;
    /// Beyond an ordinary letter.
    static int64_t ofLetter(QChar letter);
};
