#include "core/text/text_work.h"

#include "core/text/text_ids.h"

#include <algorithm>
#include <iterator>

/// When lines are made, a mark takes as long as a word, a tab much longer, and a smiley is a small photo in its font, which is unpacked each time.
/// Each line stays, also an empty one.
int64_t TxWork::ofLetter(QChar letter)
{
    constexpr int Mark = 8, Tab = 60, Photo = 200;
    constexpr ushort FirstMark = 0x300, Photos[][2] = { { 0x23E9, 0x23FA }, { 0x2600, 0x27BF }, { 0x2B1B, 0x2B55 }, { 0xD83C, 0xD83E } };
    const ushort code = letter.unicode();
    const bool isPhoto = std::any_of(std::begin(Photos), std::end(Photos), [code](const auto &range) { return code >= range[0] && code <= range[1]; });
    return isPhoto ? Photo : code == TxTab ? Tab : code == TxLineBreak ? Paragraph : code >= FirstMark && letter.isMark() ? Mark : 0;
}
