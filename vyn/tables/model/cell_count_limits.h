#pragma once

/// How many rows and columns a dialog lets the user choose.
class KVynDlgCellCountLimitHelper {
public:
    unsigned getMinRow() const { return m_minRow; }
    unsigned getMinCol() const { return m_minCol; }
    unsigned getMaxRow() const { return m_maxRow; }
    unsigned getMaxCol() const { return m_maxCol; }
    unsigned getUserRow() const { return m_userRow; }
    unsigned getUserCol() const { return m_userCol; }

    void updateMaxRowAndCol(unsigned maxRow, unsigned maxCol)
    {
        m_maxRow = maxRow;
        m_maxCol = maxCol;
    }
    /// False, and nothing changes, outside the limits.
    bool updateUserValue(unsigned row, unsigned col)
    {
        if (row < m_minRow || row > m_maxRow || col < m_minCol || col > m_maxCol)
            return false;
        m_userRow = row;
        m_userCol = col;
        return true;
    }

private:
    unsigned m_minRow = 1, m_minCol = 1, m_maxRow = 75, m_maxCol = 75, m_userRow = 1, m_userCol = 1;
};
