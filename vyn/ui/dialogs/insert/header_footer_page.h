#pragma once
#include "core/base/types.h"

#include <QWidget>

#include <vector>

class KFooterLine;
class QCheckBox;
class QComboBox;
class QLineEdit;
class QRadioButton;
struct IHeaderFooter;
struct ISlideBase;

/// Shows where the chosen things stand on a page.
class KHeadersFootersPreview : public QWidget {
    Q_OBJECT
public:
    explicit KHeadersFootersPreview(QWidget *parent = nullptr);
    /// The page that has all placeholders: a master. Not held.
    void setPage(ISlideBase *page);
    /// Bits of PlaceholderType.
    void setShown(unsigned types);

protected:
    void paintEvent(QPaintEvent *) override;

private:
    struct Place {
        unsigned type;
        QRectF rect; ///< fractions of the page
    };
    QVector<Place> m_places;
    QSizeF m_size { 4, 3 };
    unsigned m_shown = 0;
};

/// One tab of the dialog: date, number, header and footer.
class KHeaderFooterPage : public QWidget {
    Q_OBJECT
public:
    KHeaderFooterPage(bool hasHeader, const QString &title, const QString &number, QWidget *parent = nullptr);
    /// What only the other settings show counts, too: the tab stands for both.
    void read(IHeaderFooter *settings, ISlideBase *previewed, IHeaderFooter *also = nullptr);
    /// Of one more page: what it has otherwise than the first is mixed.
    void compare(IHeaderFooter *settings);
    /// What stands on the tab. What is mixed stays as it is, or becomes that of the first page where all get the same.
    void write(IHeaderFooter *settings, bool onlyTouched = false) const;
    /// Numbers of all pages are to read alike: people ticked them, or touched nothing else. Who changes a footer leaves "Page 3" alone.
    bool alignsNumbers() const;
    /// The language of the dates that were read; empty when updated dates keep it.
    QString languageLeft() const;
    /// What is ticked but didn't come, as these pages have no place for it: a line for each with the pages.
    QStringList withoutPlace(const std::vector<ISlideBase *> &pages) const;
    void addBelowPreview(QWidget *widget);

private:
    void refresh();
    void remember();
    /// From the masters, too: whoever gets the presentation would find it there.
    void takeAway(IHeaderFooter *settings, HRESULT (IHeaderFooter::*set)(const WCHAR *), const QLineEdit *edit) const;
    QString nameOf(const QLineEdit *edit) const;
    /// What the user chose of the date, the header and the footer, to see what was touched.
    QVariantList chosenDate() const;
    QVariantList chosenHeader() const;
    QVariantList chosenFooter() const;

    QCheckBox *m_date, *m_number, *m_header, *m_footer;
    QRadioButton *m_updates, *m_fixed;
    QComboBox *m_format, *m_language;
    QLineEdit *m_fixedText;
    KFooterLine *m_headerText, *m_footerText;
    KHeadersFootersPreview *m_preview;
    class QVBoxLayout *m_side;
    QVariantList m_dateRead, m_headerRead, m_footerRead;
    Qt::CheckState m_numberRead = Qt::Unchecked;
    QString m_presentation;
    /// Of the first page.
    struct {
        bool date = false, number = false, footer = false;
        QString fixed, footerText;
    } m_first;
};
