#pragma once
// Changes of one function of an equation, as commands and scripts make them.
#include "core/maths/math_editor.h"

namespace omath {

/// The node belongs to the text as it is now: one edit, then look it up again.
struct FunctionEdit {
    MathEditor &editor;
    const Node &node;
    mutable int argument; ///< that the change is about; afterwards the one to go on in

    /// A null value removes the property.
    HRESULT set(const char *name, const QString &value) const;
    HRESULT toggle(const char *name, bool usual = false) const;
    /// Leaves these arguments, in the other function or, without one, by themselves.
    HRESULT keep(const QVector<int> &arguments, const char *element = "") const;
    HRESULT keepAll() const;

    QVector<Fragment> arguments() const;
    HRESULT insertAt(int index) const;
    HRESULT removeArgument() const;
    HRESULT insertRow(int below) const;
    HRESULT removeRow() const;
    HRESULT insertColumn(int right) const;
    HRESULT removeColumn() const;
    /// Each row becomes an equation on a line of its own, the first and last with what stands beside them; within another function, one goes on behind the other.
    HRESULT separate() const;
    /// Of the argument: from -2 to 2.
    HRESULT resize(int by) const;

private:
    HRESULT rebuild(const QVector<Fragment> &arguments, const QStringList &columnSides = {}) const;
};

}
