"""Prints operands and results in hexadecimal, a case a line: a b m, then a+b a-b a*b a//b a%b a^b%m 1/a%m."""
import math
import random

random.seed(1)


def number(limbs):
    """Limbs at the edges of their range provoke carries, and wrong guesses in a division."""
    choices = lambda: [0, 1, 2**63, 2**63 - 1, 2**64 - 1, 2**64 - 2, random.getrandbits(64), random.getrandbits(20)]
    return sum(random.choice(choices()) << 64 * i for i in range(random.randint(1, limbs))) or 3


for limbs in [3] * 400 + [6] * 100 + [16] * 10 + [32]:
    a, b, m = number(limbs), number(limbs), number(limbs) + 1
    inverse = pow(a, -1, m) if math.gcd(a, m) == 1 else 0
    print(*(f"{value:x}" for value in (a, b, m, a + b, a - b, a * b, a // b, a % b, pow(a, b, m), inverse)))
