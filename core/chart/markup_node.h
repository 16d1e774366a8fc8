#pragma once
// Markup of a chart as a tree that can be changed. Whatever nobody touches is written as it was read.
#include <QByteArray>
#include <QString>

#include <functional>
#include <memory>
#include <utility>
#include <vector>

namespace chart {

/// An element. Names have the prefixes that files usually give them: "c:ser", "a:ln".
class Node {
public:
    explicit Node(const QByteArray &name)
        : m_name(name)
    {
    }
    /// Null when the markup is broken.
    static std::unique_ptr<Node> parse(const QByteArray &markup);
    /// A whole document.
    QByteArray toMarkup() const;
    /// The element alone; its prefixes are declared by whoever takes it.
    QByteArray toFragment() const;

    const QByteArray &name() const { return m_name; }
    void rename(const QByteArray &name) { m_name = name; }
    bool is(const char *name) const { return m_name == name; }

    const std::vector<std::pair<QByteArray, QString>> &attributes() const { return m_attributes; }
    QString attribute(const char *name) const;
    void setAttribute(const char *name, const QString &value);
    void setAttribute(const char *name, const char *value) { setAttribute(name, QString::fromLatin1(value)); }
    void removeAttribute(const char *name);
    const QString &text() const { return m_text; }
    void setText(const QString &text) { m_text = text; }

    const std::vector<std::unique_ptr<Node>> &children() const { return m_children; }
    /// The first with that name, or null. Names may be a path: "c:title/c:tx".
    Node *find(const char *path) const;
    std::vector<Node *> all(const char *name) const;
    /// The first with that name, made at its place in the order that files need. A path makes all of its elements.
    Node *make(const char *path);
    /// One more of that name, behind those that are there.
    Node *add(const char *name);
    /// Puts a finished element at its place.
    Node *put(std::unique_ptr<Node> child);
    void remove(const char *name);
    void remove(const Node *child);
    void removeIf(const std::function<bool(const Node &child)> &isIt);
    void clear() { m_children.clear(); }
    std::unique_ptr<Node> clone() const;
    /// Takes the child out.
    std::unique_ptr<Node> take(const Node *child);

    // Most elements only hold an attribute "val". Paths as above.
    QString value(const char *path, const QString &missing = {}) const;
    double number(const char *path, double missing = 0) const;
    /// An element without the attribute stands for true.
    bool flag(const char *path, bool missing = false) const;
    Node *set(const char *path, const QString &value);
    Node *set(const char *path, const char *value) { return set(path, QString::fromLatin1(value)); }
    Node *set(const char *path, double value);
    Node *set(const char *path, int value) { return set(path, QString::number(value)); }
    Node *set(const char *path, bool value) { return set(path, value ? "1" : "0"); }

private:
    void write(QByteArray &out) const;
    size_t placeOf(const QByteArray &name) const;

    QByteArray m_name;
    std::vector<std::pair<QByteArray, QString>> m_attributes;
    QString m_text;
    std::vector<std::unique_ptr<Node>> m_children;
};

/// The element and all that is in it.
void eachNode(Node &root, const std::function<void(Node &)> &visit);

}
