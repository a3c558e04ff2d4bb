// How the chunks that NKS controllers read say what is wrong with them.
#pragma once

#include <stdexcept>

class AM_Exception : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

// A part that the chunk can't do without is missing.
class ValueNotSetException : public AM_Exception {
public:
    using AM_Exception::AM_Exception;
};

// There is no such place in the chunk.
class IndexOutOfBoundsException : public AM_Exception {
public:
    using AM_Exception::AM_Exception;
};

// The chunk could be written, but controllers would refuse it.
class NotStandardConformException : public AM_Exception {
public:
    using AM_Exception::AM_Exception;
};

// The bytes are no NKS file, or a damaged one.
class FormatException : public AM_Exception {
public:
    using AM_Exception::AM_Exception;
};
