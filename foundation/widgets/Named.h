#pragma once

/// Gives a new object its name and hands it on; forms are written with it.
template <class T>
T* Named(T* object, const char* name) {
    object->setObjectName(name);
    return object;
}
