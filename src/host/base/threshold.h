// Tunables: values that are constant in normal use but can be set by name (zelk --set). Each is one line beside the
// code that reads it, and reads like its value:
//
//   INT_THRESHOLD min_line_height{"min_line_height", 6};
//
// A divisor, a size or a count also has the range that its readers can bear, and is not set from a text outside it:
//
//   INT_THRESHOLD gap_divisor{"gap_divisor", 4, {1, 1000}};
//
// Declare one that several files read `inline` in a header. They are not locked: set them between pages.

#pragma once

#include <concepts>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "host/base/box.h"

namespace zelk {

// Read a whole text as a value; on failure they answer false and leave `value` alone. Integers may be hexadecimal
// ("0x1e"), and "true", "false", "on" and "off" stand for 1 and 0.
bool parse_value(std::string_view text, bool& value);
bool parse_value(std::string_view text, int& value);
bool parse_value(std::string_view text, float& value);
bool parse_value(std::string_view text, double& value);
bool parse_value(std::string_view text, std::string& value);
// "left,top,right,bottom", or nothing for no box.
bool parse_value(std::string_view text, I2BOX& value);

// The shortest text that parse_value reads as the value.
std::string value_text(bool value);
std::string value_text(int value);
std::string value_text(float value);
std::string value_text(double value);
inline std::string value_text(const std::string& value) { return value; }
std::string value_text(const I2BOX& value);

// Both ends are included.
template <class T>
struct ValueRange {
  T least;
  T most;
};

class THRESHOLD {
 public:
  using Callback = void (*)();

  THRESHOLD(const THRESHOLD&) = delete;
  THRESHOLD& operator=(const THRESHOLD&) = delete;

  // Every tunable of that name, whatever its case.
  static std::vector<THRESHOLD*> find(std::string_view name);
  static const std::vector<THRESHOLD*>& all();

  const char* name() const { return name_; }
  virtual std::string text() const = 0;
  // As "1 to 1000"; empty when any value will do.
  virtual std::string range_text() const = 0;
  // False when the text is no value of the tunable's type and range.
  virtual bool set_from_text(std::string_view text) = 0;
  // Back to the default.
  virtual void reset() = 0;
  // False for a Published value.
  virtual bool is_setting() const { return true; }

  // Callbacks run after each change of the value.
  void add_callback(Callback callback) { callbacks_.push_back(callback); }
  void remove_callback(Callback callback) { std::erase(callbacks_, callback); }

 protected:
  explicit THRESHOLD(const char* name);
  ~THRESHOLD();

  void update() const;

 private:
  const char* name_;
  std::vector<Callback> callbacks_;
};

template <class T>
class Tunable : public THRESHOLD {
 public:
  Tunable(const char* name, T default_value) : THRESHOLD(name), value_(default_value), default_(default_value) {}
  Tunable(const char* name, T default_value, ValueRange<T> range) : Tunable(name, default_value) { range_ = range; }

  operator const T&() const { return value_; }
  const T& value() const { return value_; }

  Tunable& operator=(T value) {
    value_ = std::move(value);
    update();
    return *this;
  }
  void reset() override { *this = default_; }
  std::string text() const override { return value_text(value_); }
  std::string range_text() const override {
    return range_ ? value_text(range_->least) + " to " + value_text(range_->most) : std::string();
  }
  bool set_from_text(std::string_view text) override {
    T value{};
    if (!parse_value(text, value)) return false;
    if constexpr (std::totally_ordered<T>) {
      if (range_ && (value < range_->least || value > range_->most)) return false;
    }
    *this = std::move(value);
    return true;
  }

 private:
  T value_;
  T default_;
  std::optional<ValueRange<T>> range_;
};

using BOOL_THRESHOLD = Tunable<bool>;
using INT_THRESHOLD = Tunable<int>;
using FLOAT_THRESHOLD = Tunable<float>;
using DOUBLE_THRESHOLD = Tunable<double>;

// A text, usually the name of a debug file; empty means off.
class ARRAY_THRESHOLD : public Tunable<std::string> {
 public:
  explicit ARRAY_THRESHOLD(const char* name, const char* default_value = "") : Tunable(name, default_value) {}
  using Tunable::operator=;

  bool empty() const { return value().empty(); }
  const char* c_str() const { return value().c_str(); }
};

// What the engine has found out about the last page. A program can look it up by its name, but setting it from outside
// would do nothing.
template <class T>
class Published : public Tunable<T> {
 public:
  Published(const char* name) : Tunable<T>(name, T{}) {}
  using Tunable<T>::operator=;

  bool is_setting() const override { return false; }
};

// Gives a tunable or setting another value until the end of the scope.
template <class T>
class ScopedValue {
 public:
  template <class Value>
  ScopedValue(Tunable<T>& tunable, Value value) : tunable_(tunable), saved_(tunable.value()) {
    tunable_ = T(value);
  }
  ScopedValue(const ScopedValue&) = delete;
  ScopedValue& operator=(const ScopedValue&) = delete;
  ~ScopedValue() { tunable_ = saved_; }

 private:
  Tunable<T>& tunable_;
  T saved_;
};

}  // namespace zelk
