#pragma once

/// How deep the program is in the steps that scripts and other programs make.
class KVynApiEventTransTool {
public:
    static KVynApiEventTransTool &instance();

    void BeginTrans() { ++m_steps; }
    /// The end of the outermost step is told.
    void EndTrans();

    /// The application lies above. Null: nobody is told.
    void setIdleListener(void (*listener)()) { m_idle = listener; }

private:
    int m_steps = 0;
    void (*m_idle)() = nullptr;
};
