#pragma once

class KVApplication;

/// After a crash: tells what the program was doing and offers the backups of what wasn't saved.
void offerLostWork(KVApplication *application);
/// While this program runs: what another one lost that ran beside it. True: people have it again.
bool offerWorkLostBeside(KVApplication *application);
