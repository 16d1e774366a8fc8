#include "vyn/model/text/notes_text_stream.h"

#include "vyn/model/text/text_fonts.h"

KTextFontBase *NotespageTextStreamProxy::createFont(int) const
{
    return zbase::KComObject<KVynNotespageTextFont>::create();
}

KTextParaBase *NotespageTextStreamProxy::createPara(int) const
{
    return zbase::KComObject<KVynNotespageTextPara>::create();
}
