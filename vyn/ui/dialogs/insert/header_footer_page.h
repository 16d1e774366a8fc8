#pragma once
#include <QWidget>

class QCheckBox;
class QComboBox;
class QLineEdit;
class QRadioButton;
struct IHeaderFooter;
struct ISlideBase;

/// Shows where the chosen things stand on a page.
class KHeaderFooterPreview : public QWidget {
    Q_OBJECT
public:
    explicit KHeaderFooterPreview(QWidget *parent = nullptr);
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
    void read(IHeaderFooter *settings, ISlideBase *previewed);
    /// What stands on the tab. Things that were mixed, and that nobody touched, stay as they are.
    void write(IHeaderFooter *settings, bool onlyTouched = false) const;
    void addBelowPreview(QWidget *widget);

private:
    void refresh();
    /// What the user chose of the date, the header and the footer, to see what was touched.
    QVariantList chosenDate() const;
    QVariantList chosenHeader() const;
    QVariantList chosenFooter() const;

    QCheckBox *m_date, *m_number, *m_header, *m_footer;
    QRadioButton *m_updates, *m_fixed;
    QComboBox *m_format, *m_language;
    QLineEdit *m_fixedText, *m_headerText, *m_footerText;
    KHeaderFooterPreview *m_preview;
    class QVBoxLayout *m_side;
    QVariantList m_dateRead, m_headerRead, m_footerRead;
    bool m_numberRead = false;
};
