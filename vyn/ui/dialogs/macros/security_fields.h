#pragma once
#include <QWidget>

class QButtonGroup;
class QCheckBox;

/// What happens with macros of presentations and add-ins.
class KMacroSecurityFields : public QWidget {
    Q_OBJECT
public:
    KMacroSecurityFields();
    void apply();

private:
    QButtonGroup *m_levels;
    QCheckBox *m_trust;
};
