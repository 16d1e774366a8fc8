#pragma once
#include <QWidget>

class KVPresentation;
class QLabel;
class QPushButton;

/// Above the slides: what people should know of the presentation that they opened, one notice at a time.
class KxVynDrTipWidget : public QWidget {
    Q_OBJECT
public:
    /// presentation: lives longer.
    KxVynDrTipWidget(KVPresentation *presentation, QWidget *parent);

    /// Shows have nothing above their slides.
    void setWanted(bool wanted);

private:
    void showNext();

    KVPresentation *const m_presentation;
    QLabel *m_text;
    QPushButton *m_button;
    bool m_isWanted = true;
};
