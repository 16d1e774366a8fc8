#pragma once
#include <cstdint>

/// What the recorder of automation calls knows of changes to atoms. One per process; recording stays off as long as no
/// recorder is installed.
struct KIncRecordState {
    int32_t recording = 0;
    int32_t callDepth = 0; ///< nesting of automation calls
    int32_t callState = 0; ///< belongs to the call record
    int32_t changeMark = 0; ///< 2: an atom came or went outside any recorded call
};

KIncRecordState *_zav_Get_KIncRecordStateInstance();

/// Before each birth and death of an atom.
inline void markIncRecord()
{
    KIncRecordState *state = _zav_Get_KIncRecordStateInstance();
    if (state->recording && !state->callDepth && !state->changeMark)
        state->changeMark = 2;
}
