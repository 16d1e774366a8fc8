#pragma once
#include "vyn/application/gate/gate.h"

#include <QWidget>

class QButtonGroup;
class QCheckBox;
class QTreeWidget;

/// What happens with macros of presentations and add-ins, and what people allowed single files.
class KMacroSecurityFields : public QWidget {
    Q_OBJECT
public:
    KMacroSecurityFields();
    void apply();

private:
    void forget();

    QButtonGroup *m_levels;
    QCheckBox *m_trust;
    QTreeWidget *m_files;
    QVector<Allowed> m_allowed; ///< in the order of the list
    QVector<Allowed> m_forgotten;
};
