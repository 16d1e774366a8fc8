#pragma once
// What galleries offer and what can be typed by name; the tables lie in the resources, where they can be corrected.
#include <QHash>
#include <QString>
#include <QVector>

namespace omath {

struct SymbolGroup {
    QString name;
    QVector<uint32_t> characters;
};

struct SymbolTable {
    QVector<SymbolGroup> groups;
    QHash<QString, uint32_t> names; ///< "alpha"
    QHash<uint32_t, QString> nameOf;
};
const SymbolTable &symbolTable();

/// A structure or a whole equation, written in one line. Empty brackets are places to fill.
struct Template {
    QString name, line;
};
struct TemplateGroup {
    QString name, icon;
    QVector<Template> templates;
};
const QVector<TemplateGroup> &structureTemplates();
const QVector<TemplateGroup> &equationTemplates();

}
