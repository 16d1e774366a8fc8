/*
 * Counts nested steps and calls the idle listener when the outermost one ends.
 */
#include "vyn/api/framework/api_events.h"

KVynApiEventTransTool &KVynApiEventTransTool::instance()
{
    static KVynApiEventTransTool tool;
    return tool;
}

void KVynApiEventTransTool::EndTrans()
{
    // The mark falls at the end of inner steps too, not just of the outermost.
    m_isMarked = false;
    if (--m_steps == 0 && m_idle)
        m_idle();
}
