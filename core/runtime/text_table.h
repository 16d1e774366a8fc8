#pragma once
#include <QHash>
#include <QTranslator>

/// Translations from a text file that people can write by hand: on each line a text of the program, a tab and the same in
/// the other language. Line breaks within a text are written "\n". Capitals, access keys, and a colon or dots at the end need
/// no lines of their own.
class TextTable : public QTranslator {
public:
    /// Empty when there is no such file.
    explicit TextTable(const QString &path, QObject *parent = nullptr);

    bool isEmpty() const override { return m_texts.isEmpty(); }
    QString translate(const char *context, const char *source, const char *key, int n) const override;

private:
    QHash<QString, QString> m_texts;
};
