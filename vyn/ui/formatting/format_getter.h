#pragma once
#include "core/app/command/format_helper.h"

/// Adds what presentations have beside shapes: the backgrounds of the selected pages, and colours that people chose.
class KxVynFormatGetter final : public KxFormatGetter {
public:
    using KxFormatGetter::KxFormatGetter;
    FormatTargetPtr target(FormatOptionType option, bool forChange = false) override;
    IExtraColors *getPresentationExtraColors() override;
    IExtraColors *getApplicationExtraColors() override;
};
