/*
 * Holds one process-wide recorder pointer, null until set, without owning it.
 */
#include "core/layer/input_recorder.h"

static IKDrawingRecorderSvr *s_recorder;

IKDrawingRecorderSvr *inputRecorder()
{
    return s_recorder;
}

void setInputRecorder(IKDrawingRecorderSvr *recorder)
{
    s_recorder = recorder;
}
