/*
 * Gives access to the method store, which COperations registers during its construction.
 */
#include "DeviceModel/methods/MethodEnvironment.h"

#include <stdexcept>

CMethodStore& CMethodEnvironment::GetMethodStore() const {
    if (!methodStore) throw std::runtime_error("No Method Store available");
    return *methodStore;
}
