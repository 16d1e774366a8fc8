#include "core/layer/off_screen.h"

#include "core/layer/context.h"

ImgGeneratorControl::~ImgGeneratorControl()
{
    // As every root control, it keeps the context that was allotted for it.
    delete m_context;
}
