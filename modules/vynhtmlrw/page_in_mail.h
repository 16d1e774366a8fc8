#pragma once
class QByteArray;
class QString;

namespace vynhtmlrw {

/// Pages that were saved with their pictures as one file are mails. The page refers to these by their old addresses; here it
/// brings them along. Null when the mail holds no page.
QString pageInMail(const QByteArray &mail);

}
