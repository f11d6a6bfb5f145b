// One object of a type for each thread, which ends with its thread.
//
// It stands in for thread_local. The C library allocates when a thread first touches a thread-local variable
// of a loaded library, or one with a destructor, and ends the process when that fails. Here looking needs no
// memory, and making the object fails as any allocation does.
#pragma once

#include <pthread.h>

#include <memory>
#include <new>

template <class T>
class QRVPerThread {
public:
  static T *find() { return static_cast<T *>(pthread_getspecific(key())); }  // null while there is none
  static T &get() {
    T *object = find();
    return object ? *object : set(std::make_unique<T>());
  }

  // Both end the object that the thread had.
  static T &set(std::unique_ptr<T> object) {
    T &successor = *object;
    swap(object);
    return successor;
  }
  static void reset() {
    std::unique_ptr<T> none;
    swap(none);
  }
  // Gives the thread this object, or none, for the one that it had. Only its first object needs memory.
  static void swap(std::unique_ptr<T> &object) {
    T *previous = find();
    if (pthread_setspecific(key(), object.get()) != 0) throw std::bad_alloc();
    static_cast<void>(object.release());  // the thread's now
    object.reset(previous);
  }

private:
  // The key is never given back: the libraries stay loaded, since threads may outlive their last call.
  static pthread_key_t key() {
    static const pthread_key_t key = [] {
      pthread_key_t made;
      if (pthread_key_create(&made, [](void *object) { delete static_cast<T *>(object); }) != 0)
        throw std::bad_alloc();
      return made;
    }();
    return key;
  }
};
