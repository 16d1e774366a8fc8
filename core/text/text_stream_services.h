#pragma once
// What a stream makes only when it is asked for.
#include "core/text/text_range.h"
#include "core/text/text_stream.h"

struct KTextStreamBase::Services {
    KTextRangeRegister ranges;
    QVector<int> numbers; ///< shown before each paragraph, 0 = none
    uint32_t numbersRevision = 0;
    QMap<int, zbase::tv_stdptr<KAutoNum>> entries; ///< handed out without a reference
};
