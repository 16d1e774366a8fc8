#pragma once
#include <QByteArray>
#include <QHash>
#include <QString>

#include <functional>
#include <optional>

/// Drawings that stand in the markup of a page itself.
class PageDrawings {
public:
    /// most: letters that each may take from elsewhere on the page.
    PageDrawings(const QString &markup, int most)
        : m_markup(markup)
        , m_most(most)
    {
    }
    /// The drawing that begins at `open` as an element of a picture with all that it uses. `end` answers where it ends. Empty for
    /// what is only a sign beside a text. pictureAt: the bytes behind an address; none for what can't be had.
    QString asPicture(int open, const std::function<QByteArray(const QString &address)> &pictureAt, int *end);

private:
    QString definitionsFor(const QString &drawing);

    const QString m_markup;
    const int m_most;
    std::optional<QHash<QString, int>> m_places; ///< where elements with an id begin, once a drawing uses one
};
