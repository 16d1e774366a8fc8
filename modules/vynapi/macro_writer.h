#pragma once
// Says in JavaScript which object or value is meant, as a macro would.
#include "core/base/variant.h"

#include <QHash>
#include <QStringList>
#include <QVector>

namespace script {

/// A property, whatever the object is; empty when it has none.
KVariant read(IUnknown *object, const char *property);
/// As part of a text in JavaScript.
QString literal(const QString &text);
QString literal(const KVariant &value);
/// "deck.Slides(2).Shapes("Title 1")", deck being the active presentation. Empty when no property leads there.
QString pathOf(IUnknown *object);

/// All shapes of a page, looked up once.
class ShapeList {
public:
    explicit ShapeList(IUnknown *shapes);
    int count() const { return m_shapes.size(); }
    /// From 1; null when there is none.
    IUnknown *at(int number) const;
    /// The variable that a macro has for it; placeholders by their role, as other presentations call them differently; else
    /// by name where that is the only one, else by number.
    QString path(const QString &page, int number) const;
    /// As an item of Shapes.Range([…]).
    QString index(const QString &page, int number) const;

private:
    QString key(int number) const;
    QVector<KVariant> m_shapes;
    QStringList m_names;
    QHash<const void *, QString> m_roles; ///< ".Title", ".Placeholders(2)"
};

/// From now on the macro has a variable for this shape: another presentation would give it another name.
void addVariable(IUnknown *shape);
/// Empty when there is none.
QString variableOf(IUnknown *shape);
void forgetVariables();

}
