#pragma once

/// How deep the program is in the steps that scripts and other programs make, and in the events that they are told.
class KVynApiEventTransTool {
public:
    static KVynApiEventTransTool &instance();

    void BeginApiEvent() { ++m_events; }
    void EndApiEvent() { --m_events; }
    bool IsInApiEvent() const { return m_events > 0; }

    void BeginTrans() { ++m_steps; }
    /// The end of the outermost step is told.
    void EndTrans();
    bool IsInTrans() const { return m_steps > 0; }
    /// Until any step ends, for listeners that act once in each.
    void SetTransFlag() { m_isMarked = true; }
    bool IsTransFlagSet() const { return m_isMarked; }

    /// The application lies above. Null: nobody is told.
    void setIdleListener(void (*listener)()) { m_idle = listener; }

private:
    int m_steps = 0, m_events = 0;
    bool m_isMarked = false;
    void (*m_idle)() = nullptr;
};
