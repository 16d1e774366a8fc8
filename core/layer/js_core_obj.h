#pragma once
#include <QVector>

class KJsCoreObj;

/// A script's handle on an object of the core, which may die first.
struct IKJsWrapper {
    virtual void coreObjectGone(KJsCoreObj *object) = 0;

protected:
    ~IKJsWrapper() = default;
};

struct IKJsCoreObj { };

/// Remembers the scripts that hold this object, and tells them when it goes.
class KJsCoreObj : public IKJsCoreObj {
public:
    virtual void add(IKJsWrapper *wrapper)
    {
        if (!m_wrappers.contains(wrapper))
            m_wrappers.append(wrapper);
    }
    virtual void remove(IKJsWrapper *wrapper) { m_wrappers.removeOne(wrapper); }

protected:
    KJsCoreObj() = default;
    ~KJsCoreObj()
    {
        while (!m_wrappers.isEmpty())
            m_wrappers.takeLast()->coreObjectGone(this);
    }

private:
    QVector<IKJsWrapper *> m_wrappers;
};
