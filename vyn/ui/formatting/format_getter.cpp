/*
 * Sends requests for the background's formats to page_background, where forChange plays no part,
 * and leaves the other options to the base; both lists of extra colours come from
 * KxVynExtraColors.
 */
#include "vyn/ui/formatting/format_getter.h"

#include "vyn/commands/design/page_background.h"
#include "vyn/ui/formatting/extra_colors.h"

FormatTargetPtr KxVynFormatGetter::target(FormatOptionType option, bool forChange)
{
    return option == FormatOptionBackground ? page_background::formats() : KxFormatGetter::target(option, forChange);
}

IExtraColors *KxVynFormatGetter::getPresentationExtraColors()
{
    return KxVynExtraColors::of(KxVynExtraColors::Presentation);
}

IExtraColors *KxVynFormatGetter::getApplicationExtraColors()
{
    return KxVynExtraColors::of(KxVynExtraColors::Application);
}
