#pragma once

/// How deep the program is in calls of scripts and other programs, and in the steps that they make.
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
    /// Until the next step ends.
    void SetTransFlag() { m_flag = true; }
    bool IsTransFlagSet() const { return m_flag; }

    /// The application lies above. Null: nobody is told.
    void setIdleListener(void (*listener)()) { m_idle = listener; }

private:
    int m_events = 0, m_steps = 0;
    bool m_flag = false;
    void (*m_idle)() = nullptr;
};
