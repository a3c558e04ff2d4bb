// Eigen's transforms, with a way round the lengths at which they are slow.
#include "wavetables/analysis/Fourier.h"

#include <algorithm>
#include <bit>
#include <map>
#include <numbers>
#include <unsupported/Eigen/FFT>

namespace {

using ComplexSamples = std::vector<std::complex<double>>;

// A transform takes as many steps per sample as its length's prime factors sum up to.
bool hasOnlySmallFactors(size_t length) {
    // Divides the small primes out and looks at what is left: 1764 = 4 * 9 * 49 ends at 1, while
    // 34 leaves 17. The length must be above 0, as zero divides without end.
    for (const size_t factor : {2, 3, 5, 7, 11, 13}) {
        while (length % factor == 0)
            length /= factor;
    }
    return length == 1;
}

bool hasRealTransform(size_t length) {
    // Other lengths take the complex transform of Plans::forward: 2048 passes, 6 is no multiple of
    // 4, and 68 = 4 * 17 has too large a factor.
    return length % 4 == 0 && length > 4 && hasOnlySmallFactors(length);
}

}  // namespace

// Transforms change the cached chirps without a lock, so one object must not be used by several
// threads at once.
class Fourier::Plans {
public:
    // Real transforms then write n / 2 + 1 bins. Without the flag Eigen would add the mirrored
    // half and run past the end of the spectrum in rfft.
    Plans() { fft.SetFlag(Eigen::FFT<double>::HalfSpectrum); }

    ComplexSamples forward(const ComplexSamples& samples) {
        // A single sample is its own transform.
        if (samples.size() == 1)
            return samples;
        return hasOnlySmallFactors(samples.size()) ? forwardDirectly(samples)
                                                   : forwardByChirp(samples);
    }

    Eigen::FFT<double> fft;

private:
    struct Chirp {
        ComplexSamples turns;   // e^(-i pi k^2 / n)
        ComplexSamples kernel;  // the spectrum of their conjugates, for k from -n to n
    };
    static constexpr size_t mostChirps = 64;

    ComplexSamples forwardDirectly(const ComplexSamples& samples) {
        ComplexSamples spectrum(samples.size());
        fft.fwd(spectrum.data(), samples.data(), std::ssize(samples));
        return spectrum;
    }

    const Chirp& chirpOf(size_t length) {
        if (const auto known = chirps_.find(length); known != chirps_.end())
            return known->second;
        // Dropping everything keeps memory bounded, but it ends the life of references returned
        // earlier. forwardByChirp therefore holds one chirp at a time.
        if (chirps_.size() == mostChirps)
            chirps_.clear();
        ComplexSamples turns(length);
        // The convolution wraps round, so it needs at least 2n - 1 places to keep the first n
        // results clean. A length of 17 gives 64, a power of two, which forwardDirectly handles
        // well.
        ComplexSamples kernel(std::bit_ceil(2 * length));
        for (size_t k = 0; k < length; ++k) {
            // The turns repeat when k^2 grows by 2n, so the remainder gives the same angle but
            // keeps it small and exact: for n = 17 and k = 6, 36 % 34 = 2.
            const auto square = static_cast<double>(k * k % (2 * length));
            turns[k] = std::polar(1.0, -std::numbers::pi * square / static_cast<double>(length));
            // Negative k are stored from the end: with 64 places, k = 1 also goes to 63. The outer
            // remainder keeps k = 0 at place 0.
            kernel[k] = kernel[(kernel.size() - k) % kernel.size()] = std::conj(turns[k]);
        }
        return chirps_[length] = {std::move(turns), forwardDirectly(kernel)};
    }

    // Bluestein's way: the transform as a convolution, which is done at a power of two.
    ComplexSamples forwardByChirp(const ComplexSamples& samples) {
        const Chirp& chirp = chirpOf(samples.size());
        ComplexSamples work(chirp.kernel.size());
        // The places after the samples stay zero, as the padding of the convolution.
        std::ranges::transform(samples, chirp.turns, work.begin(), std::multiplies());
        ComplexSamples product = forwardDirectly(work);
        std::ranges::transform(product, chirp.kernel, product.begin(), std::multiplies());
        // Eigen's inverse divides by the length by default, so no scaling is needed here.
        fft.inv(work.data(), product.data(), std::ssize(product));
        // Only the first n values belong to the transform.
        work.resize(samples.size());
        std::ranges::transform(work, chirp.turns, work.begin(), std::multiplies());
        return work;
    }

    std::map<size_t, Chirp> chirps_;
};

Fourier::Fourier() : plans_(std::make_unique<Plans>()) {}
// Defined here because the unique_ptr needs the complete Plans to delete it.
Fourier::~Fourier() = default;

HalfSpectrum Fourier::rfft(std::span<const double> samples) {
    HalfSpectrum spectrum;
    if (!hasRealTransform(samples.size()))
        spectrum = plans_->forward({samples.begin(), samples.end()});
    // Serves both ways: it cuts a full complex spectrum to its lower half, 6 bins to 4, or makes
    // room for the real transform below.
    spectrum.resize(samples.size() / 2 + 1);
    if (hasRealTransform(samples.size()))
        plans_->fft.fwd(spectrum.data(), samples.data(), std::ssize(samples));
    return spectrum;
}

std::vector<double> Fourier::irfft(const HalfSpectrum& spectrum, size_t length) {
    std::vector<double> samples(length);
    if (hasRealTransform(length)) {
        plans_->fft.inv(samples.data(), spectrum.data(), std::ssize(samples));
        return samples;
    }
    // The way back is the way forward from the conjugate spectrum.
    ComplexSamples conjugate(length);
    // The upper half isn't stored; it mirrors the lower one conjugated, so its conjugate is the
    // stored bin itself. For length 5, k = 3 takes bin 2 and k = 4 takes bin 1. The spectrum needs
    // length / 2 + 1 bins.
    for (size_t k = 0; k < length; ++k)
        conjugate[k] = 2 * k <= length ? std::conj(spectrum[k]) : spectrum[length - k];
    std::ranges::transform(plans_->forward(conjugate), samples.begin(), [&](const auto& sample) {
        // The forward transform doesn't divide by the length, so it is done here.
        return sample.real() / static_cast<double>(length);
    });
    return samples;
}

std::vector<double> Fourier::resample(std::span<const double> samples, size_t length) {
    if (length == samples.size())
        return {samples.begin(), samples.end()};
    HalfSpectrum spectrum;
    resampleSpectrum(rfft(samples), samples.size(), spectrum, length);
    return irfft(spectrum, length);
}

void resampleSpectrum(const HalfSpectrum& from, size_t fromLength, HalfSpectrum& to,
                      size_t toLength) {
    const size_t shorter = std::min(fromLength, toLength);
    const size_t highest = shorter / 2;
    // The inverse divides by the new length, so the bins must grow with it to keep the level: 1024
    // to 2048 samples doubles them.
    const double scale = static_cast<double>(toLength) / static_cast<double>(fromLength);
    // Bins above the shorter length's highest stay zero. As this overwrites the target first, it
    // must not be the source spectrum.
    to.assign(toLength / 2 + 1, 0.0);
    for (size_t k = 0; k <= highest; ++k)
        to[k] = from[k] * scale;
    // The highest bin of an even length is its own mirror image: it stands for two of a longer one.
    if (shorter % 2 == 0 && fromLength != toLength)
        to[highest] = to[highest].real() * (fromLength < toLength ? 0.5 : 2.0);
}

std::vector<double> hannWindow(size_t length) {
    std::vector<double> window(length);
    // Starting at 1 leaves the first value at 0 and avoids a division by zero for length 1. Length
    // 5 gives 0, 0.5, 1, 0.5 and about 0.
    for (size_t i = 1; i < length; ++i) {
        const double sine =
            std::sin(std::numbers::pi * static_cast<double>(i) / static_cast<double>(length - 1));
        window[i] = sine * sine;
    }
    return window;
}
