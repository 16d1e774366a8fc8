#pragma once
#include <QByteArray>
#include <QString>

#include <utility>
#include <vector>

/// An element of markup that a file held, to read and change. What nobody asks for stays in it.
struct MarkupElement {
    QByteArray name; ///< with the usual prefix, whatever the file called it: "p:par"
    std::vector<std::pair<QByteArray, QString>> attributes {};
    QString text {};
    std::vector<MarkupElement> children {};

    /// Of alternate contents it takes the first that we know. Without a name when the markup is broken.
    static MarkupElement parse(const QByteArray &markup);
    /// Markup that can stand alone. Older programs get a second form of it when it has something they don't know.
    QByteArray write() const;

    const MarkupElement *child(const char *name) const;
    MarkupElement *child(const char *name) { return const_cast<MarkupElement *>(std::as_const(*this).child(name)); }
    /// The first of that name at any depth, or the element itself.
    const MarkupElement *find(const char *name) const;
    MarkupElement *find(const char *name) { return const_cast<MarkupElement *>(std::as_const(*this).find(name)); }
    MarkupElement &add(MarkupElement element);
    void removeChildren(const char *name);

    bool has(const char *attribute) const;
    QString value(const char *attribute, const QString &missing = {}) const;
    double number(const char *attribute, double missing = 0) const;
    bool isOn(const char *attribute, bool missing = false) const;
    bool is(const char *attribute, const char *value) const;
    /// A null text takes the attribute away.
    MarkupElement &set(const char *attribute, const QString &value);
    MarkupElement &set(const char *attribute, const char *value) { return set(attribute, QString::fromUtf8(value)); }
    MarkupElement &set(const char *attribute, int64_t value) { return set(attribute, QString::number(value)); }
    MarkupElement &set(const char *attribute, int value) { return set(attribute, int64_t(value)); }
    MarkupElement &set(const char *attribute, unsigned value) { return set(attribute, int64_t(value)); }
    void unset(const char *attribute) { set(attribute, QString()); }

    friend bool operator==(const MarkupElement &a, const MarkupElement &b)
    {
        return a.name == b.name && a.attributes == b.attributes && a.text == b.text && a.children == b.children;
    }

    /// Calls it with the element and all below it, the outer ones first.
    template <class Visit> void visit(Visit &&visit)
    {
        visit(*this);
        for (MarkupElement &element : children)
            element.visit(visit);
    }
    template <class Visit> void visit(Visit &&visit) const
    {
        visit(*this);
        for (const MarkupElement &element : children)
            element.visit(visit);
    }
};
