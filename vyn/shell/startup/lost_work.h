#pragma once

class KVApplication;

/// After a crash: tells what the program was doing and offers the backups of what wasn't saved.
void offerLostWork(KVApplication *application);
