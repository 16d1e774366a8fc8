#pragma once
class QString;

/// Tells why a write failed: toolkits and other programs forget it. The file itself may be gone already.
bool isDiskFull(const QString &path);
