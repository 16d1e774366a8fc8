#pragma once
namespace ppt {

/// Old files hold the password to modify in the clear. Ours have the hash of it, in texts under this tag of the document.
constexpr char kModifyTag[] = "___MODIFY";
enum ModifyText { HashAlgorithm, HashSalt, HashValue, HashSpins };

}
