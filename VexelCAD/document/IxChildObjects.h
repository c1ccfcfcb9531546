#pragma once

/// A workflow that keeps what tools make of its objects.
class IxChildObjects {
public:
    virtual ~IxChildObjects() = default;
    virtual void AddChildObjectId(int parentId, int childId) = 0;
    /// Whether the object came to it that way. The user may remove it again.
    virtual bool IsChildObject(int objectId) const = 0;
};
