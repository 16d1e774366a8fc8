#pragma once
#include <QHash>
#include <QTranslator>

/// As it reads where no key leads to it: "&Save" and "保存(&S)" lose theirs.
QString withoutAccessKey(QString text);

/// Translations from a text file that people can write by hand: on each line a text of the program, a tab and the same in
/// the other language. Where the same words mean something else, a third column names the class that says them. Line breaks
/// within a text are written "\n". Capitals, access keys, and a blank before or a colon, dots or arrows behind need no lines of their own.
class TextTable : public QTranslator {
public:
    /// Empty when there is no such file. rewrite: all that it says into another spelling.
    explicit TextTable(const QString &path, QObject *parent = nullptr, QString (*rewrite)(const QString &) = nullptr);

    bool isEmpty() const override { return m_texts.isEmpty(); }
    QString translate(const char *context, const char *source, const char *key, int n) const override;

private:
    QHash<QString, QString> m_texts;
};
