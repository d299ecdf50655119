/*
 * Runs disguised addresses through `siteOf`, such as a tab within the scheme, backslashes for
 * slashes or a Cyrillic letter, and compares the hosts.
 */
import { expect, test } from 'vitest'
import { siteOf } from './pictureSites.ts'

test.each([
  ['https://a.test/x.png', 'a.test'],
  ['HTTP://A.test:8080/x', 'a.test:8080'],
  ['//a.test/x', 'a.test'],
  ['ht\ttps:\\\\a.test', 'a.test'],
  ['https://allowed.test@a.test/x', 'a.test'],
  ['https://а.test/', 'xn--80a.test'],
  ['data:image/png;base64,AA==', ''],
  ['https://', ''],
])('the site of %s is "%s"', (address, site) => {
  expect(siteOf(address)).toBe(site)
})
