#pragma once
// What this edition is and can do: one table, product.ini beside the installation, with defaults in the code.
#include "core/base/types.h"

#include <QString>

namespace zrt {

namespace product {
    QString name(); ///< as people read it
    int versionID(); ///< 0: stays silent and local
    bool isPatentGranted(const QString &name);
    /// A feature by name; false for what nobody has decided yet.
    bool isSupported(const QString &feature);
    bool isThaiFeatureOpen();

    /// For tests: answers this instead of the table until it is set to an empty text.
    void overrideValue(const QString &name, const QString &value);
}

/// Policies by key; absent is false, 0 or empty.
namespace configs {
    bool getBool(const QString &key, int = 39);
    QString getString(const QString &key, int = 39);
}
namespace auth {
    int getIntInfo(const QString &key);
}

namespace infocollect {
    bool isEnabled(bool = false);
    void setEnabled(bool on, int engine = 0);
}

bool isVldTurnedOn(); ///< a leak-test run: the program must return from its main function

}

/// The state of a core feature by number, 0 for unknown ones.
int _zav_QueryFeatureState(uint32_t feature);
/// 3: name and version, the creator that exported documents name.
BSTR _zav_GetProductInfo(int kind);
