/*
 * Makes the fonts and paragraphs for notes text; a font takes the dark flag as it stands when
 * made.
 */
#include "vyn/model/text/notes_text_stream.h"

#include "vyn/model/text/text_fonts.h"

KTextFontBase *NotespageTextStreamProxy::createFont(int) const
{
    auto *font = zbase::KComObject<KVynNotespageTextFont>::create();
    font->setOnDark(m_isOnDark);
    return font;
}

KTextParaBase *NotespageTextStreamProxy::createPara(int) const
{
    return zbase::KComObject<KVynNotespageTextPara>::create();
}
