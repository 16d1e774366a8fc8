#pragma once
#include <QObject>

class KxView;

/// Tells add-ons of widgets that have room for one of theirs, which they give to the property "smartBeautify". They hear of
/// it by the application's signals of the same names.
class ViewNews : public QObject {
    Q_OBJECT
public:
    static ViewNews &get();

Q_SIGNALS:
    void newSlidePane(QWidget *pane, KxView *view);
    void newSlideSmartWidget(QWidget *buttons, KxView *thumbnails);
};
