#pragma once
#include "core/base/ptr.h"

#include <QObject>

#include <vector>

/// Documents that were opened to be shown: their shows start once the program has settled.
class KVynDelayShowPpsProxy : public QObject {
    Q_OBJECT
public:
    void add(IUnknown *document);
    void startWhenSettled();

private:
    void start();
    std::vector<zbase::tv_stdptr<IUnknown>> m_documents;
};
