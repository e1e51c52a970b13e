/*
 * Links each thread's live scopes into a chain, from the innermost outwards, so that checks need
 * neither a lock nor a scope passed along. Both walks skip scopes of other accesses and go no
 * further out than one that starts anew.
 */
#include "fdt/HART/ConnectionScope.h"

#include <utility>

#include "fdt/HART/ErrorCodes.h"
#include "fdt/HART/HartAccessSynchron.h"
#include "foundation/Exceptions.h"

namespace {

thread_local CConnectionScope* innermost = nullptr;

}  // namespace

CConnectionScope::CConnectionScope(const CHartAccessSynchron* access, uint32_t connection)
    : access_(access), outer_(std::exchange(innermost, this)), connection_(connection), startsAnew_(false) {}

CConnectionScope::CConnectionScope(const CHartAccessSynchron* access, Start)
    : access_(access), outer_(std::exchange(innermost, this)), connection_(0), startsAnew_(true) {}

// Scopes have to end in reverse order, on the thread that made them, or the chain breaks.
CConnectionScope::~CConnectionScope() {
    innermost = outer_;
}

bool CConnectionScope::HasEnded() const {
    // Testing for 0 first spares a null access without a connection.
    return connection_ != 0 && access_->GetConnectionId() != connection_;
}

bool CConnectionScope::IsCutOff(const CHartAccessSynchron& access) {
    for (const CConnectionScope* scope = innermost; scope; scope = scope->outer_) {
        if (scope->access_ != &access) continue;
        if (scope->HasEnded()) return true;
        if (scope->startsAnew_) return false;
    }
    return false;
}

// With two unbound scopes, 7 binds both; a later 8, or 0 for a new connection, raises.
void CConnectionScope::Enter(const CHartAccessSynchron& access, uint32_t connection) {
    for (CConnectionScope* scope = innermost; scope; scope = scope->outer_) {
        if (scope->access_ != &access) continue;
        if (scope->connection_ != 0 && scope->connection_ != connection)
            throw CBaseException(u"CConnectionScope::Enter", CommunicationErrorCode::NotConnected);
        scope->connection_ = connection;
        if (scope->startsAnew_) return;
    }
}
