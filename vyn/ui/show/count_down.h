#pragma once
// What the windows of the count-down share. Times are seconds.
#include <QSpinBox>
#include <QString>

class QHBoxLayout;
class QWidget;

/// Kept between runs of the program.
struct CountDownSettings {
    int time = 20 * 60; ///< that every count-down starts with
    int reminder = 3 * 60; ///< from here on the digits are red
    bool inEveryShow = false;

    static CountDownSettings read();
    void write() const;
};

/// What the user chose for the next count-down.
struct CountDownSharedState {
    int time = 0; ///< 0: that of the settings
    bool promptAtEnd = false;

    static CountDownSharedState &instance();
};

/// "1:02:03"
QString countDownText(int seconds);

/// Hours, minutes and seconds in a row.
class KxVynTimeFields {
public:
    /// title: what time that is.
    KxVynTimeFields(QWidget *parent, QHBoxLayout *row, const QString &title = {});
    int time() const;
    void setTime(int seconds);

private:
    QSpinBox *m_fields[3];
};
