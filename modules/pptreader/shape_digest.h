#pragma once
#include <QCryptographicHash>

namespace ppt {

/// Our files say in it what the records of a shape were when its markup was kept beside them. Where that is no longer so,
/// somebody has changed the shape who doesn't know the markup.
constexpr char kDigestTag[] = "___KEPT";
inline QByteArray shapeDigest(int type, const QByteArray &formats, const QByteArray &text)
{
    QCryptographicHash hash(QCryptographicHash::Md5);
    hash.addData(QByteArray::number(type));
    hash.addData(formats);
    hash.addData(text);
    return hash.result();
}

}
