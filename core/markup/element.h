#pragma once
// Markup as a tree, for small parts that are changed as a whole: shapes in several forms, diagrams.
#include <QByteArray>
#include <QString>

#include <utility>
#include <vector>

namespace xml {

/// Names carry the usual prefix ("a:p", "dgm:pt"), whatever prefix the file gave them.
struct Element {
    QByteArray name;
    std::vector<std::pair<QByteArray, QString>> attributes;
    std::vector<Element> children;
    QString text;

    Element() = default;
    explicit Element(QByteArray name, std::vector<std::pair<QByteArray, QString>> attributes = {},
        std::vector<Element> children = {})
        : name(std::move(name))
        , attributes(std::move(attributes))
        , children(std::move(children))
    {
    }

    /// Without a name when the markup is broken, or deeper than any drawing.
    static Element parse(const QByteArray &markup);
    /// A whole document, with the namespaces declared.
    QByteArray document() const;
    /// The same to stand inside of another one.
    QByteArray fragment() const;

    bool isNull() const { return name.isEmpty(); }
    /// Null text when absent.
    QString attribute(const QByteArray &attribute) const;
    double number(const QByteArray &attribute, double missing = 0) const;
    int integer(const QByteArray &attribute, int missing = 0) const;
    bool boolean(const QByteArray &attribute, bool missing = false) const;
    /// A null value removes it.
    void set(const QByteArray &attribute, const QString &value);

    /// The first of that name, or null.
    const Element *child(const QByteArray &name) const;
    Element *child(const QByteArray &name);
    /// The first of that name, made as the first child when there is none.
    Element &ensureFirst(const QByteArray &name);
    void removeChildren(const QByteArray &name);
    /// The text of the element and all inside.
    QString wholeText() const;
};

}
